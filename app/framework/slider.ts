const SLIDE_MS = 500
const STAY_MS = 5000
/** A finger's way (px) that counts as a swipe. */
const SWIPE = 40

/** Lets the pictures in the element `s3` slide, by themselves, by swipes and by taps on the dots, one a picture. */
export function onSlipper(dotsId: string) {
  const strip = document.getElementById('s3')
  const dots = [...(document.getElementById(dotsId)?.children ?? [])]
  if (!strip || !dots.length) return

  let current = 0
  let soon = setTimeout(() => show(1), STAY_MS)
  function show(position: number) {
    clearTimeout(soon)
    dots[current].className = 'insp_box3b clearfix'
    current = (position + dots.length) % dots.length
    dots[current].className = 'insp_box3 clearfix'
    strip!.style.transform = `translateX(${-100 * current}%)`
    soon = setTimeout(() => show(current + 1), STAY_MS)
  }
  strip.style.transition = `transform ${SLIDE_MS}ms`
  dots.forEach((dot, position) => dot.addEventListener('click', () => show(position)))

  let from = 0
  strip.addEventListener('touchstart', event => (from = event.touches[0].clientX), { passive: true })
  strip.addEventListener('touchend', event => {
    const way = event.changedTouches[0].clientX - from
    if (Math.abs(way) > SWIPE) show(current - Math.sign(way))
  })
}

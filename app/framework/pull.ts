/** Pulling a page beyond its top reloads it, beyond its bottom loads more; with the finger or the wheel. */
import './pull.css'
import { getCurrentInstance, getCurrentScope, onActivated, onDeactivated, onScopeDispose } from 'vue'

type Edge = 'top' | 'bottom'
type Load = () => unknown
interface Areas extends Partial<Record<Edge, Load>> {
  /** Whether a pull counts now: not while something else lies over the list, or another list is shown. */
  active?(): boolean
  /** Nothing more will come: pulling up still calls, but promises nothing. */
  complete?(): boolean
}

const TEXTS = {
  top: { pull: '下拉刷新...', release: '释放刷新...', busy: '加载中，请稍等' },
  bottom: { pull: '上拉加载更多内容...', release: '释放加载更多内容...', busy: '加载中，请稍等' },
}
/** How far the label comes out (px) before letting go starts the load, and at most. */
const ENOUGH = 56
const FARTHEST = 80
/** Out of sight with its shadow. */
const HIDDEN = -20
/** A wheel has no end of its own: so many ms without a turn are one. Its notches are long, so they count less. */
const WHEEL_PAUSE = 160
const WHEEL_SHARE = 0.4

let page: ReturnType<typeof listen> | undefined

/**
 * Pull areas of the page, for as long as the component that binds them is shown. The latest active ones take a pull.
 * The label stays until what `load` promised is done.
 */
export function usePull(areas: Areas) {
  page ??= listen()
  const { bind, unbind } = page
  bind(areas)
  if (getCurrentScope()) onScopeDispose(() => unbind(areas))
  if (getCurrentInstance()) {
    onActivated(() => bind(areas))
    onDeactivated(() => unbind(areas))
  }
}

function listen() {
  const label = document.createElement('div')
  label.className = 'pull'
  document.body.append(label)

  let bound: Areas[] = []
  let areas: Areas | undefined
  let state: 'idle' | 'pull' | 'release' | 'busy' = 'idle'
  let edge: Edge = 'top'
  let reached = { top: false, bottom: false }
  let loads = 0

  function show(next: typeof state, distance = HIDDEN) {
    state = next
    label.dataset.edge = edge
    const promises = edge === 'top' || !areas?.complete?.()
    label.style.setProperty('--out', `${promises ? distance : HIDDEN}px`)
    if (next !== 'idle') label.textContent = TEXTS[edge][next]
  }
  function unbind(gone: Areas) {
    bound = bound.filter(one => one !== gone)
    if (areas !== gone) return
    areas = undefined
    show('idle')
  }
  function bind(added: Areas) {
    bound = [...bound.filter(one => one !== added), added]
  }

  const busy = () => state === 'busy'

  /** Only a pull that begins at an edge counts, so that a fast scroll doesn't end in a reload. */
  function begin(target: EventTarget | null) {
    if (busy() && edge === 'top') return
    areas = bound.findLast(({ active }) => active?.() ?? true)
    const { scrollTop, clientHeight, scrollHeight } = scrollerOf(target)
    reached = { top: scrollTop <= 0, bottom: scrollTop + clientHeight >= scrollHeight - 1 }
  }
  /** `way` in px since the beginning, positive downwards. */
  function move(way: number) {
    const to = way > 0 ? 'top' : 'bottom'
    const distance = Math.min(Math.abs(way) / 2, FARTHEST)
    const pulls = areas?.[to] && reached[to] && distance >= 4
    // While more rows are on their way the list can be reloaded, and nothing else.
    if (busy() && !(pulls && to === 'top' && edge === 'bottom')) return
    edge = to
    if (pulls) show(distance < ENOUGH ? 'pull' : 'release', distance)
    else show('idle')
  }
  async function end() {
    if (state === 'busy') return
    if (state !== 'release') return show('idle')
    const mine = ++loads
    show('busy', ENOUGH)
    try {
      await areas?.[edge]?.()
    } finally {
      if (busy() && mine === loads) show('idle')
    }
  }

  show('idle')

  let from = 0
  const hear = <K extends keyof WindowEventMap>(type: K, heard: (event: WindowEventMap[K]) => void) =>
    addEventListener(type, heard, { passive: true })
  hear('touchstart', event => {
    from = event.touches[0].clientY
    begin(event.target)
  })
  hear('touchmove', event => move(event.touches[0].clientY - from))
  hear('touchend', end)
  hear('touchcancel', () => state !== 'busy' && show('idle'))

  let turned = 0
  let pause: ReturnType<typeof setTimeout> | undefined
  hear('wheel', event => {
    if (pause === undefined) {
      begin(event.target)
      turned = 0
    }
    clearTimeout(pause)
    pause = setTimeout(() => {
      pause = undefined
      void end()
    }, WHEEL_PAUSE)
    move((turned -= event.deltaY * WHEEL_SHARE))
  })
  return { bind, unbind }
}

/** What scrolls under the finger: a part of the page, or the page itself. */
export function scrollerOf(target: EventTarget | null): Element {
  for (let element = target as Element | null; element instanceof Element; element = element.parentElement)
    if (
      element.scrollHeight > element.clientHeight &&
      /auto|scroll/.test(getComputedStyle(element).overflowY)
    )
      return element
  return document.scrollingElement ?? document.documentElement
}

/** The binders for callers whose load reports its own progress: the label goes as soon as it has begun. */
const started = (load: Load) => () => void load()
export const setDownPushRefresh = (reload: Load) => usePull({ top: started(reload) })
export const setUpPushRefresh = (loadMore: Load) => usePull({ bottom: started(loadMore) })
export const setBounceView = (loadMore: Load, reload: Load) =>
  usePull({ bottom: started(loadMore), top: started(reload) })
export const ExPage = { setDownPushRefresh, setUpPushRefresh, setBounceView }

/** A moment that all frames agree on, in ms. */
export const moment = () => performance.timeOrigin + performance.now()

/** Resolves once what was just drawn is on the screen. */
export const painted = () =>
  new Promise<number>(done =>
    requestAnimationFrame(() => {
      const next = new MessageChannel()
      next.port1.onmessage = () => done(moment())
      next.port2.postMessage(0)
    }),
  )

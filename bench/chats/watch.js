// Runs in the page: tells how long after the next tap the frame was done that shows a chat's newest message.
globalThis.chatShown = () =>
  new Promise((resolve) => {
    const isShown = () => {
      const last = [...document.querySelectorAll('.im-thread-page [data-seq]')].at(-1)
      const { top = innerHeight, bottom = 0 } = last?.getBoundingClientRect() ?? {}
      return top < innerHeight && bottom > 0
    }
    const tapped = ({ timeStamp }) => {
      const frameDone = new MessageChannel()
      frameDone.port1.onmessage = () => resolve(performance.now() - timeStamp)
      const look = () => (isShown() ? frameDone.port2.postMessage('') : requestAnimationFrame(look))
      requestAnimationFrame(look)
    }
    addEventListener('click', tapped, { capture: true, once: true })
  })

// How long each key took until the frame with its letter was there; short ones aren't told.
globalThis.keysDrawn = () => {
  const drawn = [0]
  new PerformanceObserver((list) => {
    for (const { duration, name } of list.getEntries()) if (name === 'keydown') drawn.push(duration)
  }).observe({ type: 'event', durationThreshold: 16 })
  return drawn
}

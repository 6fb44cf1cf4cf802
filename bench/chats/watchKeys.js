// How long each key took until the frame with its letter was there; short ones aren't told.
globalThis.keysDrawn = () => {
  const drawn = [0]
  new PerformanceObserver((list) => {
    for (const { duration, name } of list.getEntries()) if (name === 'keydown') drawn.push(duration)
  }).observe({ type: 'event', durationThreshold: 16 })
  return drawn
}

// Runs in the page: tells how long after the tabs the list of chats was there, and which tasks blocked the page.
const seen = (isThere) =>
  new Promise((resolve) => {
    const look = () => (isThere() ? resolve(performance.now()) : requestAnimationFrame(look))
    look()
  })
globalThis.listShown = Promise.all([
  seen(() => document.querySelector('nav')),
  seen(() => document.body?.textContent.includes('群 300')),
]).then(([tabs, list]) => list - tabs)

globalThis.blocked = []
new PerformanceObserver((list) => {
  for (const { duration } of list.getEntries()) globalThis.blocked.push(duration)
}).observe({ type: 'longtask' })

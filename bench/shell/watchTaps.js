// Runs in the page: notes how long after a tap on a tab the frame was done that shows the tab's content.
const content = { 助理: 'article', 我的: 'h1', 代码: '[data-code-host-scroll] h1' }

globalThis.shown = { 助理: [], 我的: [], 代码: [] }

const isShown = (name) =>
  [...document.querySelectorAll(content[name])].some(
    (element) =>
      element.checkVisibility({ contentVisibilityAuto: true }) &&
      (name !== '我的' || element.textContent === name),
  )

addEventListener(
  'click',
  ({ target, timeStamp }) => {
    const name = target.closest('[data-tab]')?.querySelector('span')?.textContent
    if (!name) return
    const frameDone = new MessageChannel()
    frameDone.port1.onmessage = () => shown[name].push(performance.now() - timeStamp)
    const look = () => (isShown(name) ? frameDone.port2.postMessage('') : requestAnimationFrame(look))
    requestAnimationFrame(look)
  },
  { capture: true },
)

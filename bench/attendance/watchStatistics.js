// Runs in the page: tells how long after the next report was read the frame was done that shows its members.
const readText = Response.prototype.text
let noteReport = () => {}

Response.prototype.text = async function () {
  const text = await readText.call(this)
  if (this.url.includes('/attendance/daily?')) noteReport()
  return text
}

globalThis.statisticsShown = () =>
  new Promise((resolve) => {
    noteReport = () => {
      const arrived = performance.now()
      const frameDone = new MessageChannel()
      frameDone.port1.onmessage = () => resolve(performance.now() - arrived)
      const isShown = () => document.body.textContent.includes('缺卡次数')
      const look = () => (isShown() ? frameDone.port2.postMessage('') : requestAnimationFrame(look))
      requestAnimationFrame(look)
    }
  })

// Runs in the page: tells how long after the next event of a kind the frame was done that shows a session with this title.
globalThis.shownAfter = (event, title) =>
  new Promise((resolve) => {
    const isShown = () =>
      [...document.querySelectorAll('[data-session]')].some((row) => {
        const { left, top } = row.getBoundingClientRect()
        return left >= 0 && left < innerWidth && top < innerHeight && row.textContent.includes(title)
      })
    const began = ({ timeStamp }) => {
      const frameDone = new MessageChannel()
      frameDone.port1.onmessage = () => resolve(performance.now() - timeStamp)
      const look = () => (isShown() ? frameDone.port2.postMessage('') : requestAnimationFrame(look))
      requestAnimationFrame(look)
    }
    addEventListener(event, began, { capture: true, once: true })
  })

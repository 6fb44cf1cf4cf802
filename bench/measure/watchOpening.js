// Runs in the page: tells how long after the next tap the frame was done that shows the last such element, with a text.
globalThis.opening = (selector, text = '') =>
  new Promise((resolve) => {
    const isShown = () => {
      const last = [...document.querySelectorAll(selector)].at(-1)
      const { top = innerHeight, bottom = 0 } = last?.getBoundingClientRect() ?? {}
      return top < innerHeight && bottom > 0 && last.textContent.includes(text)
    }
    const tapped = ({ timeStamp }) => {
      const frameDone = new MessageChannel()
      frameDone.port1.onmessage = () => resolve(performance.now() - timeStamp)
      const look = () => (isShown() ? frameDone.port2.postMessage('') : requestAnimationFrame(look))
      requestAnimationFrame(look)
    }
    addEventListener('click', tapped, { capture: true, once: true })
  })

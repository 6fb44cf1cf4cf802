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
      const wait = () => requestAnimationFrame(() => frameDone.port2.postMessage(''))
      // What measures itself, as a thread that goes to its end, moves after the page's own part of the frame.
      frameDone.port1.onmessage = () => (isShown() ? resolve(performance.now() - timeStamp) : wait())
      wait()
    }
    addEventListener('click', tapped, { capture: true, once: true })
  })

// Runs in the page: notes how long after each key the next frame was done.
globalThis.keys = []

addEventListener(
  'input',
  ({ timeStamp }) => {
    const frameDone = new MessageChannel()
    frameDone.port1.onmessage = () => keys.push(performance.now() - timeStamp)
    requestAnimationFrame(() => frameDone.port2.postMessage(''))
  },
  { capture: true },
)

/** When the moves of fingers that still wait to be told to the computer happened. */
const waiting = []
const delays = []

addEventListener('pointerrawupdate', ({ timeStamp }) => waiting.push(timeStamp), { capture: true })

const send = RTCDataChannel.prototype.send
RTCDataChannel.prototype.send = function (message) {
  send.call(this, message)
  if (!message.includes('"move"')) return
  const now = performance.now()
  for (const at of waiting.splice(0)) delays.push(now - at)
}

/** How long each move since the last call took until the computer was told of it, in ms. */
globalThis.inputDelays = () => {
  waiting.length = 0
  return delays.splice(0)
}

/** Pictures a second that are drawn meanwhile. */
globalThis.picturesWithin = async (ms) => {
  const video = document.querySelector('video')
  const drawn = () => {
    const { totalVideoFrames, droppedVideoFrames } = video.getVideoPlaybackQuality()
    return totalVideoFrames - droppedVideoFrames
  }
  const before = drawn()
  const start = performance.now()
  await new Promise((resolve) => setTimeout(resolve, ms))
  return ((drawn() - before) * 1000) / (performance.now() - start)
}

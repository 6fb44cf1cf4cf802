import { systemClock } from '#platform/clock.ts'

const volume = 0.25
const clipSeconds = 6.6
/** The clip's end sounds on while it begins again. */
const repeatMs = 4200

let clipUrl: string | undefined

/** What is heard while a task takes its time; said once, when the app starts. */
export const setStillWorkingClip = (url: string) => {
  clipUrl = url
}

async function loadClip(context: AudioContext) {
  if (!clipUrl) return undefined
  const reply = await fetch(clipUrl)
  return context.decodeAudioData(await reply.arrayBuffer())
}

/** The sound of somebody who is still working. Without its clip it is silent. */
export function waitingTone() {
  const context = new AudioContext()
  const fader = new GainNode(context, { gain: 0 })
  fader.connect(context.destination)
  let clip: AudioBuffer | undefined
  let isClosed = false
  let stopRepeating: (() => void) | undefined

  const playOnce = () => {
    if (!clip || isClosed) return
    const source = new AudioBufferSourceNode(context, { buffer: clip })
    source.connect(fader)
    source.start(0, 0, clipSeconds)
  }
  const fadeTo = (value: number, seconds: number) => {
    const now = context.currentTime
    const current = fader.gain.value
    fader.gain.cancelScheduledValues(now)
    fader.gain.setValueAtTime(current, now)
    fader.gain.linearRampToValueAtTime(value, now + seconds)
  }

  loadClip(context).then(
    (loaded) => {
      clip = loaded
      if (stopRepeating) playOnce()
    },
    () => {},
  )

  return {
    start() {
      if (stopRepeating || isClosed) return
      context.resume().catch(() => {})
      fadeTo(volume, 0.45)
      playOnce()
      stopRepeating = systemClock.every(repeatMs, playOnce)
    },
    stop() {
      if (!stopRepeating) return
      stopRepeating()
      stopRepeating = undefined
      fadeTo(0, 0.3)
    },
    close() {
      if (isClosed) return
      isClosed = true
      stopRepeating?.()
      stopRepeating = undefined
      fadeTo(0, 0.1)
      systemClock.after(250, () => void context.close().catch(() => {}))
    },
  }
}

const volume = 0.06
const silence = 0.0001
const attackSeconds = 0.005
const marginSeconds = 0.02
const partials = [
  { hertz: 1318.51, loudness: 1, seconds: 0.24 },
  { hertz: 2637.02, loudness: 0.25, seconds: 0.12 },
]

/** Rings once; the answer is how many seconds it takes. */
function callChime(context: AudioContext): number {
  const start = context.currentTime + marginSeconds
  for (const { hertz, loudness, seconds } of partials) {
    const tone = new OscillatorNode(context, { frequency: hertz })
    const fader = new GainNode(context, { gain: silence })
    fader.gain.setValueAtTime(silence, start)
    fader.gain.linearRampToValueAtTime(volume * loudness, start + attackSeconds)
    fader.gain.exponentialRampToValueAtTime(silence, start + seconds)
    tone.connect(fader).connect(context.destination)
    tone.start(start)
    tone.stop(start + seconds + marginSeconds)
  }
  return Math.max(...partials.map(({ seconds }) => seconds)) + marginSeconds
}

function newContext() {
  try {
    return new AudioContext()
  } catch {
    return undefined
  }
}

/** Rings when a result is there. Where the phone makes no sound, nothing happens. */
export function chimePlayer() {
  let context = newContext()
  return {
    async play() {
      try {
        if (context && context.state !== 'running') await context.resume()
        if (context) callChime(context)
      } catch {
        // The result is seen all the same.
      }
    },
    close() {
      context?.close().catch(() => {})
      context = undefined
    },
  }
}

import { VoiceRecorder } from '#media/audio/recorder/VoiceRecorder.ts'
import { base64ToBytes } from '#shared/text/base64.ts'
import { listeningSpool } from '../../audio/testSound.ts'
import type { CallSound, CallSoundOptions } from './CallSound.ts'

const loudest = (samples: Iterable<number>) => {
  let peak = 0
  for (const sample of samples) peak = Math.max(peak, Math.abs(sample))
  return peak
}

/** A message takes longer than the second that lies between two beeps of a test's microphone. */
const frames = 75
/** What was said a moment before still arrives. */
const onItsWay = 10

/** Records a voice message in the middle of a call; the answer is how loud it was to the call, piece by piece. */
export async function speakAside(openSound: (options: Partial<CallSoundOptions>) => CallSound) {
  const { spool, samples } = listeningSpool()
  let heard: number[] = []
  const sound = openSound({
    spool,
    onFrame: (frame) => heard.push(loudest(new Int16Array(base64ToBytes(frame).buffer))),
  })
  const hear = async () => {
    heard = []
    while (heard.length < onItsWay + frames) await new Promise((resolve) => setTimeout(resolve, 20))
    return loudest(heard.slice(onItsWay))
  }
  await sound.listen()
  const before = await hear()
  const recorder = new VoiceRecorder()
  const leave = recorder.attach({})
  await recorder.start()
  const during = await hear()
  recorder.stop()
  const after = await hear()
  leave()
  await sound.end()

  let [quiet, longest] = [0, 0]
  for (const sample of samples()) {
    quiet = Math.abs(sample) < 0.01 ? quiet + 1 : 0
    longest = Math.max(longest, quiet)
  }
  return { before, during, after, recordedSilence: longest / 24_000 }
}

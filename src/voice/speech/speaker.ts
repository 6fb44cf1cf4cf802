import { systemClock } from '#platform/clock.ts'
import { speechStreamPlayer } from '#platform/plugins/speechStreamPlayer.ts'
import { NativeSpeaker } from './NativeSpeaker.ts'
import { OneVoice } from './OneVoice.ts'
import { PageSpeaker } from './PageSpeaker.ts'
import { ReadAloud, type SpeechAccount } from './ReadAloud.ts'
import { canStreamSpeech, SpeechClips } from './speechClips.ts'

const plugin = speechStreamPlayer()
const canStream = canStreamSpeech()
const clips = new SpeechClips({ clock: systemClock, fetch: (...request) => fetch(...request), canStream })

/** The relay and the voice of the moment: a text may be read for longer than a token lasts. */
function voiceOfReader() {
  const { account } = reader
  const auth = account?.httpAuth()
  if (!account || !auth) throw new Error('尚未连接')
  return { ...auth, voice: account.ttsVoice }
}

const reader: ReadAloud = new ReadAloud({
  player: plugin
    ? new NativeSpeaker(plugin, voiceOfReader)
    : new PageSpeaker(async (text, signal) =>
        clips.fetch({ ...voiceOfReader(), text, signal }, (whole) => reader.account!.synthesizeSpeech(whole)),
      ),
  // What can't be heard while it comes in is asked for in short pieces.
  limits: plugin || !canStream ? [160, 80] : [4000, 3],
})

/** Reads with the voice and at the speed of this account; the answer ends that. */
export const bindReadAloud = (account: SpeechAccount) => reader.bind(account)

/** Reads a text, or stops when it is being read. */
export const readAloud = reader.read
export const stopReadAloud = reader.stop

const oneVoice = new OneVoice()

/** For a reply of the assistant, and for a message of a chat, that has just come in. */
export const autoReadAiMessage = (text: string) => void oneVoice.read(() => reader.readNew(text, 'ai'))
export const autoReadImMessage = (text: string) => reader.readNew(text, 'im')

/** Nothing is read by itself, in whatever window, until the answer is called. */
export function keepAutoReadQuiet() {
  const stops = [reader.keepQuiet(), oneVoice.keepSilent()]
  return () => {
    for (const stop of stops) stop()
  }
}

export const readAloudStore = reader

/** Whoever signs out isn't read to any more, and nothing of what was read stays. */
export function forgetReadAloud() {
  stopReadAloud()
  clips.forget()
}

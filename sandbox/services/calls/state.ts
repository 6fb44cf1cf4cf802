import type { Account } from '../../core/account.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { Codec } from './phoneMessages.ts'
import type { SpeechCall } from './SpeechCall.ts'
import type { SoundFormat } from './sound.ts'

/** How the speech service treats an account's calls. */
export interface CallService {
  features: readonly string[]
  /** Empty for a service that waits to be spoken to. */
  greeting: string
  /** Whether sounds at the microphone count as words, for want of somebody who understands them. */
  playsAlong: boolean
  /** What the user is taken to have said, one after the other. */
  lines: readonly string[]
  sound: SoundFormat
  /** It takes the call and never says a word. */
  isSilent: boolean
  video: 'taken' | 'refused' | 'silent'
  /** Asked for where the phone offers it; else the phone's first one is. */
  codec: Codec | undefined
  /** It answers no call, and says this. */
  refusal: string | undefined
}

export const usualService: CallService = {
  features: ['withdraw', 'covered', 'delivery', 'code'],
  greeting: '你好，我在。有什么要办的，直接说就行。',
  playsAlong: true,
  lines: ['喂，你好，听得见吗？', '帮我看看这周的周报写到哪儿了', '谢谢，辛苦了'],
  sound: 's16',
  isSilent: false,
  video: 'taken',
  codec: undefined,
  refusal: undefined,
}

export const callsOf = stateOf((_: Account) => ({
  service: { ...usualService },
  /** All calls so far, the newest last. */
  calls: [] as SpeechCall[],
  /** Breaks the sockets of the running calls off. */
  cuts: new Map<SpeechCall, () => void>(),
}))

import { createContext, useContext } from 'react'
import type { VoiceCallDial } from './VoiceCallDial.ts'

/** How screens start a call, and come back to the one that is going on. */
interface VoiceCalls {
  start(dial: VoiceCallDial): void
  /** Shows a minimised call in full again. */
  restore(): void
  /** Gives the page free for something that the user has asked for. */
  minimize(): void
  /** The call's own task waits for an answer: a new question gets room, unless the phone is at the ear. */
  asks(isNew: boolean): () => void
  active: boolean
  /** What the call that is going on was started with. */
  current?: Pick<VoiceCallDial, 'host' | 'sessionId'> | undefined
}

/** Whether the call that is going on is with this conversation's assistant. */
export const isOnPhone = ({ current }: VoiceCalls, { host, id }: { host: string; id: string }) =>
  current?.host === host && current.sessionId === id

export const VoiceCallContext = createContext<VoiceCalls | undefined>(undefined)

export function useVoiceCall(): VoiceCalls {
  const calls = useContext(VoiceCallContext)
  if (!calls) throw new Error('MobileVoiceCallProvider is required')
  return calls
}

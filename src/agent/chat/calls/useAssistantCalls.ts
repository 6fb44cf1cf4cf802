import { useEffect, useState } from 'react'
import { useVoiceCall } from '#calls/ui/voiceCall.ts'
import { isKnownColleagueSession } from '#people/roster/Roster.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { useOver } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { type CallsView, ConversationCalls } from './ConversationCalls.ts'

export type AssistantCalls = ReturnType<typeof useAssistantCalls>

/** Whether a call can be made; "asking" while that isn't known. */
type Offer = 'yes' | 'asking' | undefined

/** The calls that can be made from a conversation, and the one whose voice is being chosen. */
export function useAssistantCalls(ctl: MultiNodeController, chat: ConversationCoordinator, isOff: boolean) {
  const phone = useVoiceCall()
  const [calls] = useState(() => new ConversationCalls(ctl, chat, (id) => isKnownColleagueSession(ctl, id)))
  const { callee, isAsking } = useStore(calls)
  const isVideoKnown = useController(ctl, (ctl) => ctl.voiceCallVideoKnown)
  const vesso = useController(ctl, (ctl) => ctl.voiceCallVideo)
  const seed = useController(ctl, (ctl) => ctl.seedVideoVoices)
  const extras = useController(ctl, (ctl) => ctl.vessoExtraVoices)
  const choosing = useOver<{ callee: CallsView['callee']; video: boolean }>()
  const wish = useStore(choosing, ({ now }) => now?.what)

  const voice: Offer = callee ? 'yes' : isAsking ? 'asking' : undefined
  const sees = vesso || seed.length > 0
  const video: Offer = voice && !isVideoKnown ? 'asking' : sees ? voice : undefined
  const isPossible = !isOff && !phone.active && wish?.callee === callee && (!wish?.video || sees)
  useEffect(() => {
    if (!isPossible) choosing.clear()
  }, [choosing, isPossible])
  return {
    voice,
    video,
    /** Lies open while somebody chooses a voice. */
    choosing,
    /** What the account may choose from. */
    voices: { account: chat.binding.account, seed, vesso, extras },
    /** Lets somebody choose a voice, or brings the call back that is going on. */
    ask(video: boolean) {
      if (phone.active) phone.restore()
      else choosing.open({ callee, video })
    },
    async dial(voiceId: string, video: boolean) {
      const dial = await calls.dial(voiceId, video)
      if (dial) phone.start(dial)
    },
  }
}

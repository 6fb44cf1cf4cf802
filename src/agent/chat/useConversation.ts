import { useEffect, useEffectEvent, useState } from 'react'
import { ThreadPosition } from '#ui/thread/ThreadPosition.ts'
import type { ChatController, ConversationPlace } from './ConversationBinding.ts'
import { ConversationCoordinator, type ScreenRequest } from './ConversationCoordinator.ts'

interface Options extends ConversationPlace {
  ctl: ChatController
  initialCwd?: string
  /** Another screen is shown. */
  paused: boolean
  restoring: boolean
  /** The user asked for these in writing. */
  onChooseModel: () => void
  onNewChat?: (cwd: string) => void
}

/** One conversation for the life of a screen, and the reader's place in it. */
export function useConversation(options: Options) {
  const { ctl, paused, restoring, onChooseModel, onNewChat, ...place } = options
  const [chat] = useState(() => new ConversationCoordinator(ctl, place))
  const [position] = useState(() => new ThreadPosition(() => performance.now()))
  const answer = useEffectEvent((request: ScreenRequest) =>
    request === 'choose-model' ? onChooseModel() : onNewChat?.(chat.cwd),
  )
  useEffect(() => {
    const stops = [
      chat.onScreenRequest((request) => answer(request)),
      chat.onSent(() => position.scrollToBottom()),
      chat.pager.onBeforePrepend(() => position.holdPlace()),
      position.subscribe(() => chat.setReaderAway(position.snapshot().away)),
    ]
    // What the phone has is on screen before the computer is asked.
    const start = setTimeout(() => stops.push(chat.start()))
    return () => {
      clearTimeout(start)
      for (const stop of stops) stop()
    }
  }, [chat, position])
  useEffect(() => chat.setShown(!paused), [chat, paused])
  useEffect(() => chat.setRestoring(restoring), [chat, restoring])
  return { chat, position }
}

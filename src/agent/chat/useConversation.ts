import { useEffect, useEffectEvent, useState } from 'react'
import { isOnPhone, useVoiceCall } from '#calls/ui/voiceCall.ts'
import { useTr } from '#i18n/locale.ts'
import type { Translate } from '#shared/text/translate.ts'
import { afterFrame } from '#ui/afterFrame.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { ThreadPosition } from '#ui/thread/ThreadPosition.ts'
import type { ChatController, ConversationPlace } from './ConversationBinding.ts'
import { ConversationCoordinator, type ScreenRequest } from './ConversationCoordinator.ts'
import { mayEndMeeting } from './dock/mayEndMeeting.ts'
import { leftConversationsFor } from './left/LeftConversations.ts'
import { tellReply } from './replies/tellReply.ts'
import type { ConversationSurroundings } from './surroundings.ts'

interface Options extends ConversationPlace {
  ctl: ChatController
  initialCwd?: string
  /** Another screen is shown. */
  paused: boolean
  restoring: boolean
  /** The user asked for these in writing. */
  onChooseModel: () => void
  onAddImage: () => void
  onNewChat?: (cwd: string) => void
  isOldAfterAll?: boolean
  /** For a conversation that may move to another computer. */
  isThere?: ConversationSurroundings['isThere']
}

/** One conversation for the life of a screen, and the reader's place in it. */
export function useConversation(options: Options) {
  const tr = useTr()
  const { ctl, paused, restoring, onChooseModel, onAddImage, onNewChat, isOldAfterAll, isThere, ...place } =
    options
  const [chat] = useState(() => {
    leftConversationsFor(ctl).release(place)
    return new ConversationCoordinator(ctl, place, isThere && { isThere })
  })
  const [position] = useState(() => new ThreadPosition(() => performance.now()))
  const confirm = useConfirm()
  const startNewChat = async () => {
    const isFree = (await mayEndMeeting(chat, tr)) && (await mayLeaveMessages(chat, confirm, tr))
    // A meeting that ended because the conversation was left allows nothing here any more.
    if (isFree && chat.isOpen) onNewChat?.(chat.cwd)
  }
  const answer = useEffectEvent((request: ScreenRequest) => {
    if (request === 'choose-model') onChooseModel()
    else if (request === 'add-image') onAddImage()
    else void startNewChat()
  })
  const call = useVoiceCall()
  /** On the phone the assistant says it itself. */
  const reply = useEffectEvent((text: string) => tellReply(text, !paused && !isOnPhone(call, chat.binding)))
  useEffect(() => {
    const leave = leftConversationsFor(chat.binding.ctl).show(chat.binding)
    const stops = [
      chat.onScreenRequest((request) => answer(request)),
      chat.onSent(() => position.scrollToBottom()),
      chat.onReply((text) => reply(text)),
      chat.transcript.subscribe(() => position.rearranged()),
      chat.pager.onBeforePrepend(() => position.holdPlace()),
      position.subscribe(() => chat.setReaderAway(position.snapshot().away)),
    ]
    // What the phone has is on screen before the computer is asked.
    stops.push(afterFrame(() => stops.push(chat.start())))
    return () => {
      for (const stop of stops) stop()
      leave()
    }
  }, [chat, position])
  useEffect(() => {
    if (isOldAfterAll) chat.readOldMessages()
  }, [chat, isOldAfterAll])
  useEffect(() => chat.setShown(!paused), [chat, paused])
  useEffect(() => chat.setRestoring(restoring), [chat, restoring])
  return { chat, position, startNewChat }
}

/** The main conversation starts anew in its own place: what was said there, done or asked goes off the phone. */
async function mayLeaveMessages(
  { binding, run, transcript }: ConversationCoordinator,
  confirm: ReturnType<typeof useConfirm>,
  tr: Translate,
) {
  const isEmpty = transcript.hasAnswer && transcript.snapshot().messages.length === 0
  if (!binding.isMain || (isEmpty && !run.running)) return true
  const { permission, question } = run.snapshot().asks
  const task =
    permission || question
      ? '助理还在等你回答。开始新对话，这个请求和手上的任务就作废了。'
      : '助理还在做事。开始新对话，手上的任务就停了。'
  return confirm({
    title: tr('开始新对话？'),
    message: [...(run.running ? [tr(task)] : []), tr('现在的消息会留在电脑上，手机上再也打不开。')].join(
      '\n',
    ),
    confirmText: tr('新对话'),
    danger: true,
  })
}

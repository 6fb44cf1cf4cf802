import { type RefObject, useEffect, useState } from 'react'
import type { OpenAsks, QuestionAnswer } from '#attention/answer/asks.ts'
import { QuestionMiniBar, QuestionSheet } from '#attention/answer/QuestionSheet.tsx'
import { toldRequests } from '#attention/inbox/tellRequests.ts'
import { isOnPhone, useVoiceCall } from '#calls/ui/voiceCall.ts'
import { type ComposerField, writeOn } from '#composer/composerText.ts'
import { useTr } from '#i18n/locale.ts'
import { announce } from '#ui/announce.ts'
import { useBackHandlerWhen } from '#ui/layers/back.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { CallAsk } from './CallAsk.tsx'
import { PermissionAsk } from './PermissionAsk.tsx'
import { PrivateAsk } from './PrivateAsk.tsx'

interface Props {
  chat: ConversationCoordinator
  field: RefObject<ComposerField | null>
}

/** What the assistant waits for; a question waits until a permission is settled. */
export function AssistantRequest({ chat, field }: Props) {
  const { permission, question } = useStore(chat.run, ({ asks }) => asks)
  const phone = useVoiceCall()
  useAnnounced({ permission, question }, isOnPhone(phone, chat.binding) ? phone.asks : undefined)
  const [folded, setFolded] = useState<string>()
  /** Back folds a question, or opens it again, once. The next time it leaves, and the question stays open. */
  const [wentBack, setWentBack] = useState<string>()
  /** A value that only the user knows lives here until it is sent. */
  const [secret, setSecret] = useState({ id: '', value: '' })
  const id = question?.questionId
  const call = question?.request.outboundCall
  const isPrivate = !call && Boolean(question?.request.secret || question?.request.browserTakeover)
  /** The question that was folded or unfolded by key: the button goes, and the focus with it. */
  const [turnedByKey, setTurnedByKey] = useState<string>()
  const fold = (isFolded: boolean) => {
    setTurnedByKey(document.activeElement instanceof HTMLButtonElement ? id : undefined)
    setFolded(isFolded ? id : undefined)
    setWentBack(undefined)
  }
  const isSheet = isPrivate || call !== undefined
  useBackHandlerWhen(id !== undefined && !isSheet && permission === undefined && wentBack !== id, () => {
    fold(folded !== id)
    setWentBack(id)
    return true
  })

  /** Whoever answers by key goes on in the composer. */
  const goOn = () => {
    if (document.activeElement?.matches('button:focus-visible')) writeOn(field.current)
  }
  const answer = (questionId: string, answer: QuestionAnswer) => {
    goOn()
    return chat.answers.answerQuestion(questionId, answer)
  }

  if (permission) {
    return (
      <PermissionAsk
        chat={chat}
        permission={permission}
        onDecide={(decision) => {
          goOn()
          void chat.answers.answerPermission(permission.permissionId, decision)
        }}
      />
    )
  }
  if (!question) return null
  const { questionId, request, error } = question
  if (isPrivate) {
    return (
      <PrivateAsk
        key={questionId}
        chat={chat}
        question={question}
        value={secret.id === questionId ? secret.value : ''}
        onChange={(value) => setSecret({ id: questionId, value })}
      />
    )
  }
  if (call) {
    return (
      <CallAsk
        key={questionId}
        chat={chat}
        questionId={questionId}
        confirm={call}
        error={error}
        onAnswer={(chosen) => answer(questionId, chosen)}
      />
    )
  }
  if (folded === questionId)
    return (
      <QuestionMiniBar
        request={request}
        onUnfold={() => fold(false)}
        takesFocus={turnedByKey === questionId}
      />
    )
  return (
    <QuestionSheet
      key={questionId}
      account={chat.binding.account}
      questionId={questionId}
      request={request}
      error={error}
      auth={() => chat.binding.ctl.httpAuth()}
      onAnswer={(written) => answer(questionId, written)}
      onFold={() => fold(true)}
      takesFocus={turnedByKey === questionId}
    />
  )
}

/** What comes while the conversation is out of sight is told by the inbox. */
function useAnnounced(
  { permission, question }: OpenAsks,
  /** The call's screen lies over what its own task waits for. */
  onCall: ((isNew: boolean) => () => void) | undefined,
) {
  const tr = useTr()
  const { title, toolName } = permission?.request ?? {}
  const about = permission
    ? [tr('需要操作确认'), title || toolName]
    : question && [tr('需要你回答'), question.request.question]
  const id = permission?.permissionId ?? question?.questionId
  const words = about?.filter(Boolean).join(' · ')
  useEffect(() => (id === undefined ? undefined : onCall?.(!toldRequests.has(id))), [id, onCall])
  useEffect(() => {
    if (id === undefined || !words) return
    toldRequests.add(id)
    announce(words)
  }, [id, words])
}

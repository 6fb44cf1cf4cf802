import { useState } from 'react'
import { PermissionForm } from '#attention/answer/PermissionForm.tsx'
import { FoldedQuestion, QuestionForm } from '#attention/answer/QuestionForm.tsx'
import { useBackHandlerWhen } from '#ui/layers/back.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { PrivateAsk } from './PrivateAsk.tsx'

/** What the assistant waits for; a question waits until a permission is settled. */
export function AssistantRequest({ chat }: { chat: ConversationCoordinator }) {
  const { permission, question } = useStore(chat.run, ({ asks }) => asks)
  const [folded, setFolded] = useState<string>()
  /** Back folds a question, or opens it again, once. The next time it leaves, and the question stays open. */
  const [wentBack, setWentBack] = useState<string>()
  /** A value that only the user knows lives here until it is sent. */
  const [secret, setSecret] = useState({ id: '', value: '' })
  const id = question?.questionId
  const isPrivate = Boolean(question?.request.secret || question?.request.browserTakeover)
  const fold = (isFolded: boolean) => {
    setFolded(isFolded ? id : undefined)
    setWentBack(undefined)
  }
  useBackHandlerWhen(id !== undefined && !isPrivate && permission === undefined && wentBack !== id, () => {
    fold(folded !== id)
    setWentBack(id)
    return true
  })

  if (permission) {
    const { permissionId, request, error } = permission
    return (
      <PermissionForm
        key={permissionId}
        request={request}
        error={error}
        onDecide={(decision) => void chat.actions.answerPermission(permissionId, decision)}
      />
    )
  }
  if (!question) return null
  const { questionId, request, error, answer } = question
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
  if (folded === questionId) return <FoldedQuestion request={request} onUnfold={() => fold(false)} />
  return (
    <QuestionForm
      key={questionId}
      questionId={questionId}
      request={request}
      error={error}
      unsent={answer}
      onAnswer={(answer) => void chat.actions.answerQuestion(questionId, answer)}
      onFold={() => fold(true)}
    />
  )
}

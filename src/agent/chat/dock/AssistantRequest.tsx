import { useState } from 'react'
import { PermissionForm } from '#attention/answer/PermissionForm.tsx'
import { FoldedQuestion, QuestionForm } from '#attention/answer/QuestionForm.tsx'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'

/** What the assistant waits for; a question waits until a permission is settled. */
export function AssistantRequest({ chat }: { chat: ConversationCoordinator }) {
  const { permission, question } = useStore(chat.run, ({ asks }) => asks)
  const [folded, setFolded] = useState<string>()
  if (permission) {
    const { permissionId, request, error } = permission
    return (
      <PermissionForm
        key={permissionId}
        request={request}
        error={error}
        onDecide={(decision) => void chat.answerPermission(decision)}
      />
    )
  }
  if (!question) return null
  const { questionId, request, error, answer } = question
  if (folded === questionId) {
    return <FoldedQuestion request={request} onUnfold={() => setFolded(undefined)} />
  }
  return (
    <QuestionForm
      key={questionId}
      request={request}
      error={error}
      draft={answer}
      onAnswer={(answer) => void chat.answerQuestion(answer)}
      onFold={() => setFolded(questionId)}
    />
  )
}

import type { OpenAsks, QuestionAnswer } from '#attention/answer/asks.ts'
import { QuestionMiniBar } from '#attention/answer/QuestionSheet.tsx'
import { browserAskTitle } from '#attention/takeover/browserPrompt.ts'
import { SecretInputSheet } from '#attention/takeover/SecretInputSheet.tsx'
import { useTr } from '#i18n/locale.ts'
import { emit } from '#shared/events.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { useUnaskedSheet } from './useUnaskedSheet.ts'

interface Props {
  chat: ConversationCoordinator
  question: NonNullable<OpenAsks['question']>
  value: string
  onChange: (value: string) => void
}

/** The assistant needs a private value, or the user's hand in its browser. */
export function PrivateAsk({ chat, question, value, onChange }: Props) {
  const tr = useTr()
  const { questionId, request, error } = question
  const sheet = useUnaskedSheet(chat)
  const { now } = useStore(sheet)
  if (!now) {
    const title = browserAskTitle(request, tr)
    return <QuestionMiniBar request={{ ...request, question: title }} onUnfold={() => sheet.open(true)} />
  }
  const answer = (answer: QuestionAnswer) => {
    onChange('')
    void chat.answers.answerQuestion(questionId, answer)
  }
  const takeOver = () => {
    now.close()
    emit('tovra:attention-open', { host: chat.binding.host, id: questionId })
  }
  return (
    <SecretInputSheet
      request={request}
      value={value}
      onChange={(value) => {
        chat.answers.takeBack(questionId)
        onChange(value)
      }}
      // Whoever types anew has read it.
      error={value ? undefined : error}
      onAnswer={answer}
      onMinimize={now.close}
      onTakeover={takeOver}
    />
  )
}

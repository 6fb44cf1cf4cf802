import type { QuestionAnswer } from '#attention/answer/asks.ts'
import { OutboundCallConfirm, outboundCallConfirmTitle } from '#attention/answer/OutboundCallConfirm.tsx'
import { QuestionMiniBar } from '#attention/answer/QuestionSheet.tsx'
import { useTr } from '#i18n/locale.ts'
import type { OutboundCallProposal } from '#shared/calls/proposal.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { useUnaskedSheet } from './useUnaskedSheet.ts'

interface Props {
  chat: ConversationCoordinator
  questionId: string
  confirm: OutboundCallProposal
  error?: string
  onAnswer: (answer: QuestionAnswer) => Promise<boolean>
}

/** The assistant wants to phone somebody. */
export function CallAsk({ chat, ...props }: Props) {
  const tr = useTr()
  const sheet = useUnaskedSheet(chat)
  const { now } = useStore(sheet)
  if (now) return <OutboundCallConfirm {...props} onMinimize={now.close} />
  const question = outboundCallConfirmTitle(props.confirm, tr)
  return <QuestionMiniBar request={{ question }} icon="phone" onUnfold={() => sheet.open(true)} />
}

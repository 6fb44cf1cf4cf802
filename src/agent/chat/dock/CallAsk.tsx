import type { QuestionAnswer } from '#attention/answer/asks.ts'
import { OutboundCallConfirm, outboundCallConfirmTitle } from '#attention/answer/OutboundCallConfirm.tsx'
import { QuestionMiniBar } from '#attention/answer/QuestionSheet.tsx'
import { useTr } from '#i18n/locale.ts'
import type { OutboundCallProposal } from '#shared/calls/proposal.ts'
import { useAnyOverlayOpen } from '#ui/layers/back.ts'
import { useOver } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'

interface Props {
  questionId: string
  confirm: OutboundCallProposal
  error?: string
  onAnswer: (answer: QuestionAnswer) => Promise<boolean>
}

/** The assistant wants to phone somebody. */
export function CallAsk(props: Props) {
  const tr = useTr()
  /** Whoever is busy with something else finds it in the dock afterwards. */
  const isElsewhere = useAnyOverlayOpen()
  const sheet = useOver(isElsewhere ? undefined : true)
  const { now } = useStore(sheet)
  if (now) return <OutboundCallConfirm {...props} onMinimize={now.close} />
  const question = outboundCallConfirmTitle(props.confirm, tr)
  return <QuestionMiniBar request={{ question }} icon="phone" onUnfold={() => sheet.open(true)} />
}

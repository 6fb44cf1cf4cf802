/*
 * Draws the button on a system card that opens the office room at the card's own payslip or
 * approval. The kind picks the view and the key of the target, and the org goes along only if the
 * card names one.
 */
import { useTr } from '#i18n/locale.ts'
import type { SystemCardPayload } from '#shared/im/messageBodies.ts'
import { openRoom } from '#ui/rooms.ts'
import styles from './ImMessageRow.module.css'

interface Props {
  card: Extract<SystemCardPayload, { org: string }>
}

/** Leads from what the relay says of an approval or a payslip to that very one. */
export function OfficeButton({ card }: Props) {
  const tr = useTr()
  const { id, isProcessed, kind, tag } = card
  const isPayslip = kind === 'payslip'
  const view = isPayslip ? 'pay' : 'inbox'
  // A processed approval, or one tagged 'cc' or 'result', asks no decision of the user, so the
  // button says '查看' and not '去审批'.
  const isToRead = isProcessed || tag === 'cc' || tag === 'result'
  // The office gets a payslip's id without its prefix: 'payslip:17' becomes '17'. An approval's id
  // goes over unchanged.
  const about = isPayslip ? { payslip: id.replace('payslip:', '') } : { approval: id }
  const target = { ...(card.org && { org: card.org }), ...about }
  return (
    <button type="button" className={styles.act} onClick={() => openRoom({ room: 'office', view, target })}>
      {tr(isPayslip ? '查看工资条' : isToRead ? '查看' : '去审批')}
    </button>
  )
}

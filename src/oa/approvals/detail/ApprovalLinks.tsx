/*
 * Lists the approvals tied to this one, each as a button that opens it, below a line on how much
 * of a budget is used. Nothing is fetched here: the rows and sums come with the approval, and a
 * press only hands an id to the caller.
 */
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { LinkedApproval, OaApproval } from '../approval.ts'
import { approvalStatusLabel } from '../approvalTexts.ts'
import detailStyles from './ApprovalDetail.module.css'
import styles from './ApprovalLinks.module.css'

interface Props {
  approval: OaApproval
  disabled: boolean
  openApproval: (id: string) => void
}

/**
 * An unknown amount becomes a dash, so that it can't be mistaken for zero: 12.5 gives ¥12.50, 0
 * gives ¥0.00 and `undefined` gives —.
 */
const yuan = (amount: number | undefined) => (amount === undefined ? '—' : `¥${amount.toFixed(2)}`)

/** What this approval draws on, and what draws on it. */
export function ApprovalLinks({ approval, disabled, openApproval }: Props) {
  const tr = useTr()
  const { isBudget, links, reimbursed, reimbursements, remaining } = approval
  // Parts without rows are dropped, so no heading stands alone. Reimbursements are listed only for
  // a budget.
  const parts = [
    { title: '关联申请', rows: links },
    { title: '报销记录', rows: isBudget ? reimbursements : [] },
  ].filter(({ rows }) => rows.length > 0)
  // `remaining` isn't checked and may be missing; it then shows as a dash. Only an exact 0 adds
  // 已报销完.
  const hasNote = isBudget && reimbursed !== undefined
  return (
    <>
      {hasNote && (
        <p className={styles.budget}>
          {remaining === 0 && `${tr('已报销完')} · `}
          {tr('已报销')}: {yuan(reimbursed)} · {tr('剩余额度')}: {yuan(remaining)}
        </p>
      )}
      {parts.map(({ rows, title }) => (
        <section key={title} className={detailStyles.part}>
          <h3 className={styles.title}>{tr(title)}</h3>
          {rows.map((row) => (
            <Link key={row.id} row={row} disabled={disabled} open={() => openApproval(row.id)} />
          ))}
        </section>
      ))}
    </>
  )
}

/**
 * Without a title, the status label takes its place after the number.
 */
function Link({ row, disabled, open }: { row: LinkedApproval; disabled: boolean; open: () => void }) {
  const tr = useTr()
  const { allocated, sn, status, title } = row
  return (
    <button type="button" className={styles.link} disabled={disabled} onClick={open}>
      <span className={styles.words}>
        <span>
          {sn} · {title || approvalStatusLabel(status, tr)}
        </span>
        <small>
          {tr('本次分摊')}: {yuan(allocated)}
        </small>
      </span>
      <Icon name="chevronRight" size={16} />
    </button>
  )
}

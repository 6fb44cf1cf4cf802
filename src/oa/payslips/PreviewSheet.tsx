/*
 * Shows one payslip in a sheet, drawn from the batch's template and the row's values, with the
 * actions that its state allows. Binding, pushing and revoking go back to the caller as callbacks,
 * so nothing is changed here. A pushed payslip can only be revoked; any other can be bound, and
 * pushed if it is matched.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { formatShortDateTime } from '../phoneTimes.ts'
import { PayslipDocument } from './PayslipDocument.tsx'
import type { OaPayslipBatch, OaPayslipRow } from './payslip.ts'
import styles from './payslipSheets.module.css'

interface Props {
  batch: OaPayslipBatch
  payslip: OaPayslipRow
  disabled: boolean
  /**
   * Holds back pushing only: what is already out can be revoked without it, though not while
   * disabled is set.
   */
  mayPush: boolean
  close: Close
  onBind: () => void
  onPush: () => void
  onRevoke: () => void
}

/** A payslip as the one whom it is about will see it. */
export function PreviewSheet({ batch, payslip, disabled, mayPush, close, onBind, onPush, onRevoke }: Props) {
  const tr = useTr()
  const { matched, name, pushedAt, values } = payslip
  // Decides before matched does, so a pushed row keeps its revoke button even if it is no longer
  // matched.
  const isPushed = pushedAt > 0
  return (
    <Sheet
      title={`${name} · ${batch.month}`}
      close={close}
      actions={
        <>
          {!isPushed && (
            // Of two people with the same name the wrong one may have been found.
            <Button size="tall" onClick={onBind}>
              {tr('绑定成员')}
            </Button>
          )}
          {(matched || isPushed) && (
            <Button
              size="tall"
              disabled={disabled || (!isPushed && !mayPush)}
              onClick={isPushed ? onRevoke : onPush}
            >
              {tr(isPushed ? '撤回' : '推送给 TA')}
            </Button>
          )}
        </>
      }
    >
      <div className={styles.content}>
        <p className={styles.note}>{tr('模型生成的卡片')}</p>
        <PayslipDocument template={batch.template} css={batch.css} values={values} />
        <p className={styles.note}>
          {isPushed
            ? `${tr('已推送')} ${formatShortDateTime(pushedAt)} —— ${tr('只有 TA 自己能打开')}`
            : tr('还没推送 —— 现在只有有工资条权限的人看得到。')}
        </p>
      </div>
    </Sheet>
  )
}

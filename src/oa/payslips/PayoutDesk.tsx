/*
 * Lets a manager go through a month of payslips: bind those without a certain owner, preview, push
 * and revoke. The rows of the payroll store are first checked against the roster, and the checked
 * ones feed the list, the sheets and the button for all. Every change goes through the store,
 * which runs one at a time, reloads the list and tells the outcome, so the parts here only follow
 * its `isBusy` and rows. Filter and open sheets belong to one month and start anew with another.
 */
import { useId, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isOaOwner } from '#shared/office/members.ts'
import { counted } from '#shared/text/translate.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import { MonthPickerSheet } from '#ui/wheels/MonthPickerSheet.tsx'
import { OaErrorRetry } from '../kit/OaErrorRetry.tsx'
import type { Organisation } from '../Organisation.ts'
import { BindingSheet } from './BindingSheet.tsx'
import { type CertainRow, certainRows } from './certainRows.ts'
import styles from './PayoutDesk.module.css'
import { PayoutRow } from './PayoutRow.tsx'
import type { Payroll } from './Payroll.ts'
import { PayrollAdmins } from './PayrollAdmins.tsx'
import { PreviewSheet } from './PreviewSheet.tsx'
import {
  type OaPayslipBatch,
  type OaPayslipRow,
  orderPayslipRows,
  type PayslipState,
  payslipStateCounts,
  payslipStates,
} from './payslip.ts'

interface Props {
  organisation: Organisation
  payroll: Payroll
  onMembers: () => void
}

/**
 * Source texts, put through `tr` only when drawn, so they follow the language. Both records need
 * an entry for each payslip state.
 */
const filterLabels = { wait: '待绑定', ready: '待推送', pushed: '已推送' }
const headings = { wait: '待绑定', ready: '已匹配 · 待推送', pushed: '已推送' }

/** A month of salaries: who gets which payslip, and who has it already. */
export function PayoutDesk({ organisation, payroll, onMembers }: Props) {
  const tr = useTr()
  // Called `told` because it is the relay's word on who is matched; what is drawn and counted
  // below uses the checked `rows`.
  const { batch, month, months, nameless, rows: told } = useStore(payroll)
  const namelessId = useId()
  const { detail, members, myRole } = useStore(organisation)
  // The members are passed only once the roster is there: an empty list given too early would read
  // as if nobody worked here.
  const rows = certainRows(told, detail.isReady ? members : undefined)
  // Without the present roster nobody knows who else has a name.
  const mayPush = detail.isReady && detail.error === ''
  // The month shown changes only when its list has arrived, so the picker and the chips stay on
  // the old one until then, and also when loading fails.
  const choose = (next: string) => void payroll.choose(next)
  return (
    <>
      <div className={styles.batch}>
        <Card>
          <div className={styles.about}>
            {batch ? (
              <>
                <strong>
                  {tr('下面是')} {batch.month} {tr('这一批')}
                  {batch.title && ` · ${batch.title}`}
                </strong>
                <span className={styles.note}>{counted(rows.length, tr('人'))}</span>
              </>
            ) : (
              <strong>
                {month} {tr('还没有导入工资表')}
              </strong>
            )}
            <MonthPickerSheet required title={tr('发放月份')} value={month} onChange={choose} />
            {months.length > 0 && (
              <div className={styles.chips}>
                <span className={styles.note}>{tr('已有')}</span>
                {months.map((known) => (
                  <Chip key={known} aria-current={known === month || undefined} onClick={() => choose(known)}>
                    {known}
                  </Chip>
                ))}
              </div>
            )}
          </div>
        </Card>
      </div>
      {nameless.length > 0 && (
        <button type="button" aria-labelledby={namelessId} className={styles.warning} onClick={onMembers}>
          <Notice tone="warning">
            <span id={namelessId}>
              {tr('这些成员还没设真实姓名,永远匹配不上')}:
              {nameless.map(({ realName, username }) => realName || username).join('、')} {tr('去设置')} ›
            </span>
          </Notice>
        </button>
      )}
      {batch && (
        <>
          <OaErrorRetry
            error={detail.error}
            loading={detail.isLoading}
            retry={() => void organisation.reloadRole()}
          />
          <Payslips key={batch.month} {...{ organisation, payroll, batch, rows, mayPush }} />
        </>
      )}
      {isOaOwner(myRole) && <PayrollAdmins organisation={organisation} payroll={payroll} />}
      <p className={styles.hint}>
        {tr('导入工资表在电脑端(要用你的模型读表 —— 原始表格不上传服务器)')}
        <br />
        {tr('推送之前,这些数字连本人都看不到。')}
      </p>
      {batch && <PushAll key={`all ${batch.month}`} {...{ payroll, batch, rows, mayPush }} />}
    </>
  )
}

/**
 * The rows are those already checked against the roster. `mayPush` holds back pushing only;
 * binding and revoking don't wait for it.
 */
interface BatchProps extends Pick<Props, 'payroll'> {
  batch: OaPayslipBatch
  rows: readonly CertainRow[]
  mayPush: boolean
}

/** Those of one month: what is chosen and asked here ends with it. */
function Payslips(props: BatchProps & Pick<Props, 'organisation'>) {
  const { organisation, payroll, batch, rows, mayPush } = props
  const tr = useTr()
  // Picks one value from the store; the rows come from the parent, which listens to the rest.
  const isBusy = useStore(payroll, (view) => view.isBusy)
  const [filter, setFilter] = useState<PayslipState>()
  const previewing = useOver<string>()
  const binding = useOver<string>()
  const confirm = useConfirm()
  // Counted over all rows, not the filtered ones, so the chips keep their numbers whichever is
  // selected.
  const counts = payslipStateCounts(rows)
  const groups = orderPayslipRows(rows, filter)
  // The sheets remember only an id and look the row up at each render. So they show its state
  // after a reload, and nothing if the row is gone.
  const rowOf = (id: string) => rows.find((row) => row.id === id)

  // Resolves to true only if the payslip was revoked: false when the user declines, when another
  // change is running, or when it failed.
  const revoke = async (payslip: OaPayslipRow) => {
    const { id, name, who } = payslip
    // Two rows named 李娜 would make the question ambiguous, so the account is added, as in "李娜
    // (lina2)". A name that occurs once stands alone, as does one whose owner isn't known.
    const isShared = rows.some((row) => row.id !== id && row.name === name)
    const whose = isShared && who ? `${name} (${who.username})` : name
    const isMeant = await confirm({
      title: tr('撤回工资条'),
      message: `${whose} · ${batch.month}\n${tr('撤回后，对方将无法查看这条工资条；之后可以重新推送。')}`,
      confirmText: tr('撤回'),
      danger: true,
    })
    return isMeant && payroll.revoke(batch, payslip)
  }
  return (
    <>
      <div className={styles.filters}>
        {payslipStates.map((state) => (
          <Chip
            key={state}
            selected={filter === state}
            onClick={() => setFilter(filter === state ? undefined : state)}
          >
            {tr(filterLabels[state])} {counts[state]}
          </Chip>
        ))}
      </div>
      {groups.length === 0 && <p className={styles.empty}>{tr('这一段没有人')}</p>}
      {groups.map((group) => (
        <Section
          key={group.state}
          {...(!filter && { title: tr(headings[group.state]), note: counted(group.rows.length, tr('人')) })}
        >
          <Card>
            {group.rows.map((payslip) => (
              <PayoutRow
                key={payslip.id}
                payslip={payslip}
                disabled={isBusy}
                mayPush={mayPush}
                onPreview={() => previewing.open(payslip.id)}
                onBind={() => binding.open(payslip.id)}
                onPush={() => void payroll.push(batch, payslip)}
                onRevoke={() => void revoke(payslip)}
              />
            ))}
          </Card>
        </Section>
      ))}
      <Opened over={previewing}>
        {(id, close) => {
          // Undefined once a reload has dropped the row; then no sheet is drawn.
          const row = rowOf(id)
          return (
            row && (
              <PreviewSheet
                batch={batch}
                payslip={row}
                disabled={isBusy}
                mayPush={mayPush}
                close={close}
                onBind={() => {
                  // The binding sheet takes the place of the preview instead of lying over it, and
                  // gets the same id.
                  close()
                  binding.open(id)
                }}
                onPush={() => {
                  // Closes without waiting for the answer: the store tells the outcome, and the
                  // row shows the new state after the reload.
                  close()
                  void payroll.push(batch, row)
                }}
                onRevoke={async () => {
                  // Unlike pushing, this waits, so that the preview stays open when the user
                  // declines or the relay refuses.
                  if (await revoke(row)) close()
                }}
              />
            )
          )
        }}
      </Opened>
      <Opened over={binding}>
        {(id, close) => {
          const row = rowOf(id)
          return (
            row && (
              <BindingSheet
                organisation={organisation}
                payslip={row}
                rows={rows}
                // Whoever has it by now keeps it until it is revoked.
                disabled={isBusy || row.pushedAt > 0}
                close={close}
                onBind={async (username) => {
                  // After a failure the sheet stays, so that somebody else can be picked or the
                  // same one tried again.
                  if (await payroll.bind(batch, row, username)) close()
                }}
              />
            )
          )
        }}
      </Opened>
    </>
  )
}

/**
 * Passes no row, which leaves the choice to the store. If the roster confirms every match, one
 * request for all goes out; if it casts doubt on one, say 1 of 6, the other 5 are sent one by one
 * and the doubtful one is named in the outcome.
 */
function PushAll({ payroll, batch, rows, mayPush }: BatchProps) {
  const tr = useTr()
  const isBusy = useStore(payroll, (view) => view.isBusy)
  // Taken from all rows of the month: the filter chosen in the list doesn't narrow what is pushed.
  const { ready } = payslipStateCounts(rows)
  // Also makes the button vanish once the last one is sent.
  if (ready === 0) return null
  return (
    <div className={styles.all} ref={ignoreEarlyTaps}>
      <Button
        kind="primary"
        size="tall"
        busy={isBusy}
        disabled={!mayPush}
        onClick={() => void payroll.push(batch)}
      >
        {tr('一键推送全部')} · {counted(ready, tr('人'))}
      </Button>
    </div>
  )
}

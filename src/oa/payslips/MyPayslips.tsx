/*
 * Shows the user's own payslips as cards, of which one at most is unfolded. The list and the state
 * of its loading come from the shared Payroll store, while the choice of the open card lives here.
 * Until the user touches a card, the wanted payslip or else the first is open, so the default
 * still follows a list that loads or changes later.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { oaOrgStoreFor } from '#people/organisations/OaOrgStore.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import { useStore } from '#ui/useStore.ts'
import { OaErrorRetry } from '../kit/OaErrorRetry.tsx'
import type { Organisation } from '../Organisation.ts'
import styles from './MyPayslips.module.css'
import type { Payroll } from './Payroll.ts'
import { PayslipDocument } from './PayslipDocument.tsx'
import { netPayOf, type OaMyPayslip } from './payslip.ts'

interface Props {
  organisation: Organisation
  payroll: Payroll
  /** The id of the one that somebody came for. */
  wanted: string | undefined
}

export function MyPayslips({ organisation, payroll, wanted }: Props) {
  const tr = useTr()
  /** Each organisation's page lists the payslips of all. */
  const namesFirm = useStore(oaOrgStoreFor(organisation.ctl), ({ orgs }) => orgs.length > 1)
  // `hasLoadedMine` turns true after a failed load too, so the waiting text ends and the error
  // gets its turn.
  const { hasLoadedMine, isLoadingMine, mine, mineError } = useStore(payroll)
  /** Nothing until the user has folded or unfolded one; then null for none. */
  const [chosen, choose] = useState<string | null>()
  if (!hasLoadedMine) return <p className={styles.waiting}>{tr('加载中…')}</p>
  const trouble = (
    <OaErrorRetry error={mineError} loading={isLoadingMine} retry={() => void payroll.reload()} />
  )
  // With an error an empty list proves nothing, so the claim that there are no payslips is held
  // back and only the trouble is drawn.
  if (mine.length === 0 && !mineError) return <EmptyState scene="profile" text={tr('还没有发给你的工资条')} />
  // A wanted id that isn't in the list falls back to the first payslip; after a failed first load
  // there is none at all, hence the `?.` below.
  const first = mine.find(({ id }) => id === wanted) ?? mine[0]
  // With a, b and c listed and b wanted, b is open. A tap on b stores null and folds all; a tap on
  // c stores c, which folds b as well. Using `??` here would make null reopen the default.
  const open = chosen === undefined ? first?.id : chosen
  return (
    <div className={styles.slips}>
      {trouble}
      {mine.map((payslip) => (
        <Payslip
          key={payslip.id}
          payslip={payslip}
          namesFirm={namesFirm}
          isOpen={payslip.id === open}
          onToggle={() => choose(payslip.id === open ? null : payslip.id)}
        />
      ))}
    </div>
  )
}

interface PayslipProps {
  payslip: OaMyPayslip
  namesFirm: boolean
  isOpen: boolean
  onToggle: () => void
}

/**
 * The firm takes the place of a missing title, and gets a line of its own only beside a title, so
 * it is never named twice. The document is rendered only while the card is open.
 */
function Payslip({ payslip, namesFirm, isOpen, onToggle }: PayslipProps) {
  const tr = useTr()
  const { orgName, title } = payslip
  // Without a net amount the head simply leaves that part out.
  const net = netPayOf(payslip)
  return (
    <Card>
      <button
        type="button"
        className={styles.head}
        aria-expanded={isOpen}
        title={tr(isOpen ? '收起' : '展开')}
        onClick={onToggle}
      >
        <span className={styles.about}>
          <strong>{payslip.month}</strong>
          <span>{title || orgName}</span>
          {namesFirm && title && <span>{orgName}</span>}
        </span>
        {net && (
          <span className={styles.net}>
            <small>{net.label}</small> {net.text}
          </span>
        )}
        <Icon name={isOpen ? 'chevronUp' : 'chevronDown'} size={16} />
      </button>
      {isOpen && (
        <div className={styles.page}>
          <p className={styles.note}>{tr('模型生成的卡片')}</p>
          <PayslipDocument template={payslip.template} css={payslip.css} values={payslip.values} />
        </div>
      )}
    </Card>
  )
}

/*
 * Switches between the user's own payslips and the desk for paying out, both fed by one Payroll
 * store. The tabs and the desk depend on `isManager`, which the store learns from the relay's
 * answer, so everybody starts with their own.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Segments } from '#ui/kit/Segments.tsx'
import { useStore } from '#ui/useStore.ts'
import type { OfficeViewProps } from '../OfficeView.ts'
import { MyPayslips } from './MyPayslips.tsx'
import styles from './OaPayslipsView.module.css'
import { PayoutDesk } from './PayoutDesk.tsx'
import { payrollFor } from './Payroll.ts'

/** The user's payslips, and for those who may a month of everybody's. */
export function OaPayslipsView({ organisation, target, say, onView }: OfficeViewProps) {
  const tr = useTr()
  // Made once and kept across renders: a new store each time would lose what was loaded and the
  // mark that something is under way.
  const [payroll] = useState(() => payrollFor(organisation, say))
  const { isManager } = useStore(payroll)
  const [tab, setTab] = useState<'manage' | 'mine'>('mine')
  // Set while rendering, so React starts over before the desk is drawn for somebody who has just
  // lost the right. Being a manager again later doesn't bring the desk back by itself.
  if (!isManager && tab === 'manage') setTab('mine')
  return (
    <div className={styles.view}>
      {isManager && (
        <div className={styles.tabs}>
          <Segments
            label={tr('工资条')}
            value={tab}
            onChange={setTab}
            options={[
              { value: 'mine', label: tr('我的工资条') },
              { value: 'manage', label: tr('发放管理') },
            ]}
          />
        </div>
      )}
      {tab === 'mine' ? (
        <MyPayslips organisation={organisation} payroll={payroll} wanted={target?.payslip} />
      ) : (
        <PayoutDesk organisation={organisation} payroll={payroll} onMembers={() => onView('members')} />
      )}
    </div>
  )
}

/*
 * Shows the leave quotas held by one LeaveQuotas store and opens the sheets that change them. The
 * store is created with the panel and shared with QuotaSheet and DaySettingsSheet, so what they
 * save reaches this list through the same snapshot. Admins can switch between current and former
 * members; giving leave belongs to the first scope and deleting a row to the second. Until quotas
 * arrive, either the error or a loading line stands in for the list, while an error that comes
 * later appears above the rows already there.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import { useStore } from '#ui/useStore.ts'
import type { AttendanceViewProps } from '../AttendanceView.ts'
import { formatQuantity } from '../quantities.ts'
import { DaySettingsSheet } from './DaySettingsSheet.tsx'
import { LeaveQuotaRow } from './LeaveQuotaRow.tsx'
import { LeaveQuotas } from './LeaveQuotas.ts'
import type { LeaveQuota } from './leaveQuota.ts'
import { QuotaSheet } from './QuotaSheet.tsx'
import styles from './statistics.module.css'

type Props = Pick<AttendanceViewProps, 'admin' | 'organisation' | 'say'>

/** How much leave is left: one's own, or for admins everybody's. */
export function LeaveQuotaPanel({ admin, organisation, say }: Props) {
  const tr = useTr()
  // The initialiser runs once per mount, so the store and what it has loaded survive re-renders;
  // calling the constructor directly in the body would start an empty store on each render. The
  // organisation and the admin flag are those of the first render.
  const [store] = useState(() => new LeaveQuotas(organisation, admin))
  const { display, error, isSaving, quotas, scope, year } = useStore(store)
  // The list is cut to count rows, and end is attached to the empty div right after it, so that
  // div has to stay below the last row.
  const { count, end } = useGrowingCount(scope)
  const giving = useOver()
  const converting = useOver()
  const confirm = useConfirm()
  // Needs both the prop and the loaded display setting, so it is false until a valid setting has
  // arrived. It also proves that display exists, which is why the settings sheet below can read
  // display.hoursPerDay without a check.
  const canManage = admin && display?.canManage === true

  // Asks first, then lets the store delete and reload; the row goes when the reloaded list no
  // longer has it, not by anything done here.
  const remove = async (quota: LeaveQuota) => {
    const text = tr('删除 {name} 的「{kind}」额度？仅删除这条假期额度，审批和考勤历史仍会保留。')
    const isAgreed = await confirm({
      title: tr('删除额度'),
      message: fillPlaceholders(text, { name: quota.name, kind: quota.kind }),
      confirmText: tr('删除'),
      danger: true,
    })
    if (!isAgreed) return
    const trouble = await store.delete(quota)
    // The store answers undefined when the quota is gone, a text when there is a reason to show,
    // and an empty string when there is nothing to tell, as when another save was still running.
    // Hence ?? and not ||, and the separate check for the empty string.
    if (trouble !== '') say(trouble ?? tr('已删除'))
  }
  // These are untranslated keys that go through tr where they are shown. The former scope comes
  // first because only admins can switch to it; in the current scope the wording depends on
  // whether the list is everybody's or one's own.
  const empty =
    scope === 'former' ? '没有离职成员的额度' : admin ? '还没配过额度 —— 没配 = 不限' : '没有给你配额度(不限)'
  return (
    <>
      {admin && (
        <div className={styles.line}>
          <Segments
            label={tr('额度范围')}
            value={scope}
            options={[
              { value: 'current', label: tr('在职额度'), disabled: isSaving },
              { value: 'former', label: tr('离职额度'), disabled: isSaving },
            ]}
            onChange={(chosen) => store.choose(chosen)}
          />
        </div>
      )}
      <Section
        title={tr('假期额度')}
        note={
          admin &&
          scope === 'current' && (
            <Button
              kind="text"
              size="small"
              icon="plus"
              disabled={!quotas || error !== ''}
              onClick={() => giving.open(true)}
            >
              {tr('配额度')}
            </Button>
          )
        }
      >
        {error && <Notice tone="danger">{error}</Notice>}
        {quotas && quotas.length > 0 && (
          <Card>
            {quotas.slice(0, count).map((quota) => (
              <LeaveQuotaRow
                key={`${quota.memberId || quota.username} ${quota.kind}`}
                quota={quota}
                hoursPerDay={display?.hoursPerDay}
                showsName={admin}
                {...(admin &&
                  scope === 'former' && {
                    mayDelete: !isSaving && year !== undefined && quota.memberId !== '',
                    // Deleting sends the member id and the year of the loaded list, so mayDelete
                    // above asks for both, and for no save under way. Outside the former scope
                    // onDelete is not passed at all, and the row then has no button.
                    onDelete: () => void remove(quota),
                  })}
              />
            ))}
          </Card>
        )}
        <div ref={end} />
        {quotas?.length === 0 && <p className={styles.state}>{tr(empty)}</p>}
        {!quotas && !error && <p className={styles.state}>{tr('加载中…')}</p>}
        <div className={styles.rule}>
          {display ? (
            <>
              <p>
                {fillPlaceholders(tr('企业换算：每 {hours} 小时约 1 天'), {
                  hours: formatQuantity(display.hoursPerDay),
                })}
              </p>
              <p>{tr('企业统一设置，仅用于约天数显示，不改变小时额度和扣减。')}</p>
            </>
          ) : (
            quotas && <p>{tr('请升级客户端和服务端后使用企业换算设置。')}</p>
          )}
          {canManage && (
            <Button size="small" icon="settings" onClick={() => converting.open(true)}>
              {tr('天数显示设置')}
            </Button>
          )}
        </div>
      </Section>
      <Opened over={giving}>
        {(_, close) => (
          <QuotaSheet store={store} hoursPerDay={display?.hoursPerDay} say={say} close={close} />
        )}
      </Opened>
      <Opened over={converting}>
        {(_, close) =>
          canManage && (
            <DaySettingsSheet store={store} hoursPerDay={display.hoursPerDay} say={say} close={close} />
          )
        }
      </Opened>
    </>
  )
}

/*
 * Draws one payslip of the month with its owner, its state and the actions that fit that state. A
 * waiting one can be bound, a ready one pushed, and a pushed one revoked; the preview is there for
 * each. The row changes nothing itself and hands every tap to its parent. It relies on rows
 * checked against the roster, which is how it can say why somebody has no owner yet.
 */
import { useId } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { OaPerson } from '#shared/office/members.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { formatShortDateTime } from '../phoneTimes.ts'
import type { CertainRow } from './certainRows.ts'
import styles from './PayoutRow.module.css'
import { payslipRowState, payslipStateLabels } from './payslip.ts'

interface Props {
  payslip: CertainRow
  /**
   * Holds back pushing and revoking while a change is running. Preview and binding stay open, as
   * they only open a sheet, and that one is disabled by itself.
   */
  disabled: boolean
  /** It is known who works there, and so whose the row is. */
  mayPush: boolean
  onPreview: () => void
  onBind: () => void
  onPush: () => void
  onRevoke: () => void
}

/**
 * A member with the real name 王芳 and the account wf reads "王芳(wf)"; an agent, or somebody without
 * a real name, is shown by the account alone.
 */
const memberLabel = ({ agent, realName, username }: OaPerson) =>
  agent || !realName ? username : `${realName}(${username})`

/**
 * Says why a row has no owner, in three cases. Undefined has to be asked for first: it means that
 * the roster isn't known, and a plain test for falsy would report it as a name that nobody has.
 */
const nobodyFor = ({ isNameKnown }: CertainRow) =>
  isNameKnown === undefined
    ? '名单还没拉回来'
    : isNameKnown
      ? '名册里有同名的人,要先绑定'
      : '名册里没有同名的人'

export function PayoutRow({ payslip, disabled, mayPush, onPreview, onBind, onPush, onRevoke }: Props) {
  const tr = useTr()
  // Ties each button to the person beside it, since a screen reader would otherwise read the same
  // few labels in every row.
  const whose = useId()
  const { isBound, name, place, pushedAt, who } = payslip
  // The tag and the buttons all follow from this one value, so they can't contradict each other.
  const state = payslipRowState(payslip)
  // Whoever was bound by a slip of the finger can be put right until it is too late.
  const mayBind = state === 'wait' || (state === 'ready' && isBound)
  return (
    <div className={styles.row}>
      <button type="button" className={styles.person} onClick={onPreview}>
        <Avatar name={name} account={who?.username ?? name} size={40} />
        <span id={whose} className={styles.about}>
          <span className={styles.name}>
            <strong>{name}</strong>
            <Tag tone={state === 'wait' ? 'warn' : 'plain'}>{tr(payslipStateLabels[state])}</Tag>
            {isBound && <Tag>{tr('人工绑定')}</Tag>}
          </span>
          <span className={styles.note}>
            {who ? memberLabel(who) : tr(nobodyFor(payslip))}
            {place && ` · ${place}`}
            {pushedAt > 0 && ` · ${formatShortDateTime(pushedAt)}`}
          </span>
        </span>
      </button>
      <div className={styles.actions}>
        <Button size="small" aria-describedby={whose} onClick={onPreview}>
          {tr('预览')}
        </Button>
        {mayBind && (
          <Button size="small" aria-describedby={whose} onClick={onBind}>
            {tr('绑定')}
          </Button>
        )}
        {state === 'pushed' && (
          <Button size="small" aria-describedby={whose} disabled={disabled} onClick={onRevoke}>
            {tr('撤回')}
          </Button>
        )}
        {state === 'ready' && (
          // The next one moves up once this one is sent.
          <Button
            ref={ignoreEarlyTaps}
            size="small"
            aria-describedby={whose}
            disabled={disabled || !mayPush}
            onClick={onPush}
          >
            {tr('推送')}
          </Button>
        )}
      </div>
    </div>
  )
}

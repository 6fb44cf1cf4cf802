/*
 * Shows how one member stands and offers a row for each thing that can be done about it. Copying
 * the name and switching the account on or off happen right here; the other rows hand the member
 * to `onOpen`, which puts the matching sheet in place of this one. What `act` resolves to decides
 * between `onDone` and the error text above the rows. While `busy` is set, the rows are locked and
 * the sheet refuses to close.
 */
import { useState } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { Row } from '#ui/kit/Row.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useWholeCredits } from '../credits/wholeCredits.ts'
import { FormError } from '../login/FormError.tsx'
import styles from './MemberActionsSheet.module.css'
import type { SubAccount } from './memberRecords.ts'
import type { Act, MemberSheet } from './sheetKinds.ts'

interface Props {
  member: SubAccount
  busy: boolean
  act: Act
  onCopy: (text: string) => void
  /** Opens the sheet for one of the changes. */
  onOpen: (sheet: MemberSheet) => void
  onDone: (text: string) => void
  close: Close
}

/** What can be done about a member, below how it stands. */
export function MemberActionsSheet({ member, busy, act, onCopy, onOpen, onDone, close }: Props) {
  const tr = useTr()
  const locale = useLocale()
  const [error, setError] = useState('')
  const { id, username, note, quotaMonthly, monthUsed, todayUsed, disabled, createdAt } = member
  const whole = useWholeCredits()
  // A quota of 0 means no limit, so it is put in words: 500 gives " / 500" behind the month's use,
  // while 0 gives the text for unlimited and no figure.
  const cap = quotaMonthly > 0 ? ` / ${whole(quotaMonthly)}` : ` · ${tr('不限额')}`
  // An empty note is dropped by the filter below, so the line never starts with a separator.
  const facts = [
    note,
    `${tr('本月')} ${whole(monthUsed)}${cap}`,
    `${tr('今日')} ${whole(todayUsed)}`,
    `${new Date(createdAt).toLocaleDateString(locale)} ${tr('创建')}`,
  ]
  // Sends the opposite of the flag this sheet was opened with: a member with `disabled` false
  // posts true, and the text for switching off is told.
  const turn = async () => {
    const result = await act({ method: 'POST', id, body: { disabled: !disabled } })
    // No result at all, as when another change is still running, is neither success nor failure:
    // the sheet stays open and tells nothing.
    if (result?.ok) onDone(tr(disabled ? '已启用' : '已停用,该账号已下线'))
    else if (result) setError(result.error)
  }
  return (
    <Sheet title={username} close={close} mayClose={() => !busy}>
      <p className={styles.facts}>{facts.filter(Boolean).join(' · ')}</p>
      <FormError text={error} />
      <div className={styles.actions}>
        <Row
          icon="copy"
          title={tr('复制登录名')}
          leads="nowhere"
          disabled={busy}
          onClick={() => {
            onCopy(username)
            close()
          }}
        />
        <Row
          icon="pencil"
          title={tr('修改备注')}
          leads="nowhere"
          disabled={busy}
          onClick={() => onOpen({ kind: 'note', member })}
        />
        <Row
          icon="coins"
          title={tr('修改月限额')}
          leads="nowhere"
          disabled={busy}
          onClick={() => onOpen({ kind: 'cap', member })}
        />
        <Row
          icon="lock"
          title={tr('重置密码')}
          leads="nowhere"
          disabled={busy}
          onClick={() => onOpen({ kind: 'password', member })}
        />
        <Row
          icon={disabled ? 'check' : 'ban'}
          title={tr(disabled ? '启用' : '停用')}
          leads="nowhere"
          disabled={busy}
          onClick={() => void turn()}
        />
        <Row
          icon="trash"
          title={tr('删除子账号')}
          danger
          leads="nowhere"
          disabled={busy}
          onClick={() => onOpen({ kind: 'delete', member })}
        />
      </div>
    </Sheet>
  )
}

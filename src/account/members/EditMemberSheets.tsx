import { useState } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { SheetForm } from '../SheetForm.tsx'
import styles from './MemberForms.module.css'
import { CapField, NewPasswordField, NoteField } from './memberFields.tsx'
import {
  isMonthlyCap,
  parseMonthlyCap,
  type SubAccount,
  subAccountNoteLength,
  subAccountPasswordLength,
} from './memberRecords.ts'
import type { Act, Credentials } from './sheetKinds.ts'

interface Props {
  member: SubAccount
  busy: boolean
  act: Act
  /** It is done; the text tells so. */
  onDone: (text: string) => void
  close: Close
}

/** Sends one change of a member; the answer is whether it was made. */
function useChange({ member, act }: Pick<Props, 'member' | 'act'>) {
  const [error, setError] = useState('')
  const change = async (body: object | undefined) => {
    setError('')
    const result = await act({ method: body ? 'POST' : 'DELETE', id: member.id, ...(body && { body }) })
    if (result && !result.ok) setError(result.error)
    return result?.ok !== undefined
  }
  return { error, setError, change }
}

export function CapSheet({ member, busy, act, onDone, close }: Props) {
  const tr = useTr()
  const locale = useLocale()
  const [cap, setCap] = useState(member.quotaMonthly > 0 ? String(member.quotaMonthly) : '')
  const { error, setError, change } = useChange({ member, act })
  const save = async () => {
    if (!isMonthlyCap(cap)) return setError(tr('月限额要是 0 或正整数'))
    if (await change({ quotaMonthly: parseMonthlyCap(cap) })) onDone(tr('已保存'))
  }
  const used = `${tr('本月已用')} ${Math.round(member.monthUsed).toLocaleString(locale)};`
  return (
    <SheetForm
      title={`${tr('修改月限额')} · ${member.username}`}
      action={tr('保存')}
      error={error}
      busy={busy}
      onSubmit={() => void save()}
      close={close}
    >
      <CapField
        label={tr('每月可用积分')}
        value={cap}
        onChange={setCap}
        hint={`${used}${tr('0 或留空 = 不限。到上限后该子账号当月无法再调用模型,下月 1 日自动恢复。')}`}
      />
    </SheetForm>
  )
}

export function NoteSheet({ member, busy, act, onDone, close }: Props) {
  const tr = useTr()
  const [note, setNote] = useState(member.note)
  const { error, change } = useChange({ member, act })
  const save = async () => {
    if (await change({ note: note.trim().slice(0, subAccountNoteLength) })) onDone(tr('已保存'))
  }
  return (
    <SheetForm
      title={`${tr('修改备注')} · ${member.username}`}
      action={tr('保存')}
      error={error}
      busy={busy}
      onSubmit={() => void save()}
      close={close}
    >
      <NoteField label={tr('备注')} value={note} onChange={setNote} />
    </SheetForm>
  )
}

interface PasswordProps extends Omit<Props, 'onDone'> {
  onReset: (credentials: Credentials) => void
}

export function ResetPasswordSheet({ member, busy, act, onReset, close }: PasswordProps) {
  const tr = useTr()
  const [password, setPassword] = useState('')
  const { error, setError, change } = useChange({ member, act })
  const reset = async () => {
    if (password.length < subAccountPasswordLength) return setError(tr('密码至少 8 位'))
    if (await change({ password })) onReset({ username: member.username, password })
  }
  return (
    <SheetForm
      title={`${tr('重置密码')} · ${member.username}`}
      action={tr('重置')}
      error={error}
      busy={busy}
      onSubmit={() => void reset()}
      close={close}
    >
      <NewPasswordField
        label={tr('新密码')}
        value={password}
        onChange={setPassword}
        hint={tr('重置后旧密码立即失效;新密码只显示一次。')}
      />
    </SheetForm>
  )
}

export function DeleteMemberSheet({ member, busy, act, onDone, close }: Props) {
  const tr = useTr()
  const { error, change } = useChange({ member, act })
  const remove = async () => {
    if (await change(undefined)) onDone(tr('已删除'))
  }
  return (
    <SheetForm
      title={tr('删除子账号')}
      action={tr('确认删除')}
      danger
      error={error}
      busy={busy}
      onSubmit={() => void remove()}
      close={close}
    >
      <p>
        {tr('将删除')} <b>{member.username}</b>
        {member.note && ` (${member.note})`}。
      </p>
      <p className={styles.warning}>{tr('它会立刻下线,用量记录一并清除,不可恢复。')}</p>
    </SheetForm>
  )
}

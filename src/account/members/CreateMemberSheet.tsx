import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { SheetForm } from '../SheetForm.tsx'
import styles from './MemberForms.module.css'
import { CapField, NewPasswordField, NoteField } from './memberFields.tsx'
import {
  memberNameOf,
  parseMonthlyCap,
  type SubAccountForm,
  subAccountNoteLength,
  validateSubAccountForm,
} from './memberRecords.ts'
import type { Act, Credentials } from './sheetKinds.ts'

const errors = {
  name: '子账号名只能用小写字母、数字、- 或 _,长度 2-24 位',
  password: '密码至少 8 位',
  quota: '月限额要是 0 或正整数',
}

interface Props {
  /** The main account's name. */
  owner: string
  busy: boolean
  isFull: boolean
  act: Act
  onCreated: (credentials: Credentials) => void
  close: Close
}

/** Makes a member account. */
export function CreateMemberSheet({ owner, busy, isFull, act, onCreated, close }: Props) {
  const tr = useTr()
  const [form, setForm] = useState<SubAccountForm>({ name: '', password: '', cap: '', note: '' })
  const [error, setError] = useState('')
  const field = (name: keyof SubAccountForm) => ({
    value: form[name],
    onChange: (value: string) => setForm((form) => ({ ...form, [name]: value })),
  })

  const create = async () => {
    const wrong = validateSubAccountForm(form)
    setError(wrong ? tr(errors[wrong]) : '')
    if (wrong) return
    const name = memberNameOf(form)
    const { password } = form
    const note = form.note.trim().slice(0, subAccountNoteLength)
    const quotaMonthly = parseMonthlyCap(form.cap)
    const result = await act({ method: 'POST', body: { name, password, quotaMonthly, note } })
    if (result?.ok) onCreated({ username: String(result.ok.username ?? `${owner}:${name}`), password })
    else if (result) setError(result.error)
  }
  return (
    <SheetForm
      title={tr('创建子账号')}
      action={tr('创建')}
      error={error}
      busy={busy}
      disabled={isFull}
      onSubmit={() => void create()}
      close={close}
    >
      <TextField
        {...field('name')}
        label={tr('子账号名')}
        before={`${owner}:`}
        placeholder={tr('例如 alice')}
        hint={tr('小写字母、数字、- 或 _,2-24 位;登录时输入完整的「主账号:名字」。')}
        autoComplete="off"
        autoCapitalize="off"
        autoCorrect="off"
        spellCheck={false}
      />
      <NoteField {...field('note')} label={tr('备注(可选)')} />
      <NewPasswordField
        {...field('password')}
        label={tr('初始密码')}
        hint={tr('创建后只显示一次,请及时交给成员。')}
      />
      <CapField {...field('cap')} label={tr('月限额(积分)')} />
      {isFull && <p className={styles.full}>{tr('联系管理员开通')}</p>}
    </SheetForm>
  )
}

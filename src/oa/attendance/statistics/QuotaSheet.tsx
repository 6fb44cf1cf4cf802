/*
 * Collects a username, a kind of leave and a number of hours, and has the store save them. The
 * fields are read-only and the sheet can't be closed while a save runs, so what was typed stays as
 * it was sent. The sheet closes after a success only; otherwise the form is kept for another try.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { hoursToDays } from '../quantities.ts'
import type { LeaveQuotas } from './LeaveQuotas.ts'

interface Props {
  store: LeaveQuotas
  hoursPerDay: number | undefined
  say: (text: string) => void
  close: Close
}

/** Gives somebody leave. */
export function QuotaSheet({ close, hoursPerDay, say, store }: Props) {
  const tr = useTr()
  const { isSaving, year } = useStore(store)
  // The hours are kept as typed text, so that unfinished input such as a lone minus sign isn't
  // lost on the way to -1.
  const [form, setForm] = useState({ username: '', kind: '年假', hours: '' })
  // Number('') would be 0, and 0 disables the quota, so a blank field has to become NaN. NaN fails
  // the check in save, and the hint below too, since NaN >= 0 is false; -1 is a valid entry but
  // has no hint either.
  const hours = form.hours.trim() ? Number(form.hours) : Number.NaN
  const save = async () => {
    if (!form.username.trim() || !form.kind.trim() || !Number.isFinite(hours))
      return say(tr('用户名 / 假期类型 / 小时数都要填'))
    const trouble = await store.set(form.username, form.kind, hours)
    // An empty answer has no message to show, so the sheet just stays open. The order of the next
    // lines keeps a real reason visible next to the form it is about.
    if (trouble === '') return
    say(trouble ?? tr('已保存'))
    if (trouble === undefined) close()
  }
  return (
    <Sheet
      title={tr('配假期额度')}
      // In December many give leave for the year to come.
      {...(year !== undefined && { subtitle: `${year}${tr('年')}` })}
      close={close}
      mayClose={() => !isSaving}
      actions={
        <Button size="tall" kind="primary" busy={isSaving} onClick={() => void save()}>
          {tr(isSaving ? '保存中…' : '保存')}
        </Button>
      }
    >
      <TextField
        label={tr('成员用户名')}
        autoCapitalize="none"
        autoCorrect="off"
        readOnly={isSaving}
        value={form.username}
        onChange={(username) => setForm({ ...form, username })}
      />
      <TextField
        label={tr('假期类型(与请假表单的类型一致)')}
        readOnly={isSaving}
        value={form.kind}
        onChange={(kind) => setForm({ ...form, kind })}
      />
      <TextField
        label={tr('小时数(0=停用,-1=删除未使用的额度)')}
        readOnly={isSaving}
        value={form.hours}
        hint={
          hoursPerDay !== undefined &&
          hours >= 0 &&
          fillPlaceholders(tr('约 {days} 天'), { days: hoursToDays(hours, hoursPerDay) })
        }
        onChange={(typed) => setForm({ ...form, hours: typed })}
      />
    </Sheet>
  )
}

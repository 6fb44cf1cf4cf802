/*
 * A sheet to set, change or clear the name the user has for somebody. It starts from the remark in
 * the contacts' snapshot and saves through the same contacts object, which reports success or an
 * error. It closes on success and otherwise stays open with the text as typed.
 */
import { useRef, useState } from 'react'
import { Form } from '#account/login/Form.tsx'
import { useTr } from '#i18n/locale.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useIm } from '../../Im.ts'

/** The user's own name for somebody. */
export function RemarkSheet({ username, close }: { username: string; close: Close }) {
  const tr = useTr()
  const contacts = contactsFor(useIm().ctl)
  // Read once, when the sheet opens, so a later change in the contacts doesn't overwrite what is
  // being typed. Remarks are kept under the normalised account, so the username can't be used as
  // the key directly.
  const [remark, setRemark] = useState(
    () => contacts.snapshot().remarks.get(normalizeAccount(username)) ?? '',
  )
  const [error, setError] = useState('')
  const [isSaving, setSaving] = useState(false)
  // A ref takes effect before the next render, so a second submit and an attempt to close see it
  // at once.
  const isBusy = useRef(false)
  const save = async () => {
    if (isBusy.current) return
    isBusy.current = true
    setSaving(true)
    setError('')
    // An empty text is sent as well, as that is how a remark is cleared.
    const reply = await contacts.saveRemark(username, remark.trim())
    isBusy.current = false
    setSaving(false)
    // A missing reply counts as a failure, and gets the general text, as does one that has no
    // error of its own.
    if (reply?.ok) close()
    else setError(reply?.error || tr('操作失败'))
  }
  return (
    <Sheet title={`${tr('设置备注')} · ${username}`} close={close} mayClose={() => !isBusy.current}>
      <Form label={tr('设置备注')} focus="first" onSubmit={save}>
        <TextField
          label={tr('备注名')}
          placeholder={tr('备注名(留空清除)')}
          value={remark}
          onChange={setRemark}
          error={error}
          readOnly={isSaving}
        />
        <Button type="submit" kind="primary" size="tall" wide busy={isSaving}>
          {tr(isSaving ? '保存中…' : '保存')}
        </Button>
      </Form>
    </Sheet>
  )
}

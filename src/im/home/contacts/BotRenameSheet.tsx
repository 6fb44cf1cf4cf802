/*
 * A sheet that gives one of the user's bots another name. A submit goes through the bot service,
 * whose answer either closes the sheet and starts a reload of the contacts, or appears as an error
 * under the field.
 */
import { useRef, useState } from 'react'
import { Form } from '#account/login/Form.tsx'
import { useTr } from '#i18n/locale.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import type { BotAccount } from '#people/contacts/contactRecords.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { ownBotsFor } from '../../bots/OwnBots.ts'
import { useIm } from '../../Im.ts'

/**
 * The field's label names the same limit in words, so the two have to change together.
 */
const longestName = 24

export function BotRenameSheet({ bot, close }: { bot: BotAccount; close: Close }) {
  const tr = useTr()
  const { ctl } = useIm()
  const [name, setName] = useState(bot.name)
  const [error, setError] = useState('')
  const [isSaving, setSaving] = useState(false)
  // A ref and not only state, because a second submit or an attempt to close may come before the
  // next render and must already see it.
  const isBusy = useRef(false)
  const save = async () => {
    const wanted = name.trim()
    // Nothing to do counts as done: for a bot named "echo", both "  " and " echo " close the sheet
    // without a request.
    if (!wanted || wanted === bot.name) return close()
    if (isBusy.current) return
    isBusy.current = true
    setSaving(true)
    const problem = await ownBotsFor(ctl).rename(bot.id, wanted)
    isBusy.current = false
    setSaving(false)
    // Undefined means success. With a problem the sheet stays open and keeps what was typed.
    if (problem !== undefined) return setError(problem)
    close()
    // Not awaited, since the sheet is already closed; the lists get the new name when the reload
    // is through.
    void contactsFor(ctl).loadContacts()
  }
  return (
    <Sheet title={`${tr('机器人改名')} · ${bot.name}`} close={close} mayClose={() => !isBusy.current}>
      <Form label={tr('机器人改名')} focus="first" onSubmit={save}>
        <TextField
          label={tr('新名字(1-24 个字,不能有空格或冒号)')}
          labelHidden
          placeholder={tr('新名字(1-24 个字,不能有空格或冒号)')}
          maxLength={longestName}
          readOnly={isSaving}
          value={name}
          onChange={(text) => {
            // An error belongs to the name that was sent, so it goes with the first change.
            setName(text)
            setError('')
          }}
          error={error}
        />
        <Button type="submit" kind="primary" size="tall" wide busy={isSaving}>
          {tr('保存')}
        </Button>
      </Form>
    </Sheet>
  )
}

/*
 * Asks for a computer's new name in a sheet. The text is kept in local state just as it is typed,
 * and a trimmed copy of it decides both whether saving is possible and what the caller receives.
 * The button and the Enter key share one save path, which hands over the name first and then
 * closes the sheet.
 */
import { useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'

interface Props {
  currentName: string
  onSave: (name: string) => void
  onClose: Close
}

export function RenameComputerDialog({ currentName, onSave, onClose }: Props) {
  const tr = useTr()
  const [name, setName] = useState(currentName)
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    field.current?.focus()
    // Selected as well, so that typing replaces the old name at once.
    field.current?.select()
  }, [])
  const wanted = name.trim()
  const save = () => {
    // Enter comes here even while the button is disabled, so a name of blanks has to be stopped
    // here too.
    if (!wanted) return
    onSave(wanted)
    onClose()
  }
  return (
    <Sheet
      title={tr('修改电脑名')}
      close={onClose}
      actions={
        <>
          <Button size="tall" onClick={onClose}>
            {tr('取消')}
          </Button>
          <Button size="tall" kind="primary" disabled={!wanted} onClick={save}>
            {tr('保存')}
          </Button>
        </>
      }
    >
      <TextField
        ref={field}
        label={tr('修改电脑名')}
        labelHidden
        value={name}
        onChange={setName}
        placeholder={tr('给这台电脑起个名字')}
        maxLength={40}
        autoComplete="off"
        enterKeyHint="done"
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || isComposingKey(event.nativeEvent)) return
          // The focus goes back to the menu's button, which this key must not press.
          event.preventDefault()
          save()
        }}
      />
    </Sheet>
  )
}

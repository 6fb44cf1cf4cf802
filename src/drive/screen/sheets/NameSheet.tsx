/*
 * Asks for one name, either to rename the given file or, without one, to create a folder. The
 * button and the Enter key lead to the same submit, which keeps the sheet busy until the action
 * answers. An answer with text is trouble and leaves the typed name in place; an empty one closes
 * the sheet.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import type { DriveSheet } from '../../files/DriveDesk.ts'
import type { Drive } from '../../files/openDrive.ts'

interface Props {
  drive: Drive
  sheet: Extract<DriveSheet, { kind: 'name' }>
  close: Close
}

/** Takes a name. What was typed stays until the relay has it. */
export function NameSheet({ close, drive, sheet }: Props) {
  const { file } = sheet
  const { actions, desk } = drive
  const tr = useTr()
  const field = useRef<HTMLInputElement>(null)
  const [name, setName] = useState(file?.name ?? '')
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState('')
  useEffect(() => {
    const input = field.current
    input?.focus()
    // The ending usually stays as it is.
    const ending = input?.value.lastIndexOf('.') ?? -1
    // For “report.pdf” the last dot is at 6, so “report” is selected. Without a dot (-1), or with
    // just a leading one as in “.env” (0), the whole name is.
    input?.setSelectionRange(0, ending > 0 ? ending : input.value.length)
  }, [])

  const submit = async () => {
    // The field is read-only while busy but can still get an Enter, which would send the name
    // twice.
    if (isBusy) return
    // A blank or unchanged name closes without a request. Trimming serves this check; the action
    // gets the text as typed.
    if (!name.trim() || name.trim() === file?.name) return close()
    setBusy(true)
    // Trouble goes to the field while this sheet is still the open one, and otherwise to the desk,
    // as the field would no longer be seen.
    const trouble = await actions.submitDriveNameDialog(name, file)
    setBusy(false)
    if (!trouble) close()
    else if (desk.isOpen(sheet)) setError(trouble)
    else desk.say(trouble)
  }
  const submitOnEnter = (event: KeyboardEvent) => {
    // An Enter that belongs to an input method's composition confirms the characters and mustn't
    // submit the name.
    if (event.key !== 'Enter' || isComposingKey(event.nativeEvent)) return
    event.preventDefault()
    void submit()
  }
  const label = tr(file ? '新的文件名' : '文件夹名')
  return (
    <Sheet
      title={tr(file ? '重命名' : '新建文件夹')}
      close={close}
      mayClose={() => !isBusy}
      actions={
        <>
          <Button size="tall" disabled={isBusy} onClick={close}>
            {tr('取消')}
          </Button>
          <Button size="tall" kind="primary" busy={isBusy} onClick={() => void submit()}>
            {tr('确定')}
          </Button>
        </>
      }
    >
      <TextField
        ref={field}
        label={label}
        labelHidden
        placeholder={label}
        enterKeyHint="done"
        readOnly={isBusy}
        value={name}
        error={error}
        onChange={(next) => {
          // The error was about the earlier text, so it goes with the first change.
          setName(next)
          setError('')
        }}
        onKeyDown={submitOnEnter}
      />
    </Sheet>
  )
}

/*
 * Asks for a name and founds an organisation by it. The typed text lives in the store that
 * joiningFor yields, while the busy state and the error belong to the sheet. Button and form both
 * lead to create, which closes the sheet on success and otherwise leaves it open with the text as
 * it was typed.
 */
import { useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { joiningFor } from './Joining.ts'

interface Props {
  ctl: MultiNodeController
  close: Close
}

/** Founds an organisation. */
export function NewOrganisationSheet({ ctl, close }: Props) {
  const tr = useTr()
  const joining = useController(ctl, joiningFor)
  const name = useStore(joining, ({ newName }) => newName)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string>()
  // Only the trimmed name is sent; the field keeps its spaces, so ' 云杉 ' stays as typed while '云杉'
  // is founded.
  const wanted = name.trim()
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => field.current?.focus(), [])

  const create = async () => {
    // Enter submits the form without passing the button, so empty names and a second request are
    // turned away here too.
    if (!wanted || busy) return
    setBusy(true)
    const trouble = await joining.create(wanted)
    setBusy(false)
    setError(trouble)
    // The answer is a text to show on failure and undefined on success.
    if (trouble === undefined) close()
  }
  return (
    <Sheet
      title={tr('创建企业')}
      close={close}
      mayClose={() => !busy}
      actions={
        <Button kind="primary" size="tall" busy={busy} disabled={!wanted} onClick={() => void create()}>
          {tr('创建')}
        </Button>
      }
    >
      <form
        onSubmit={(event) => {
          event.preventDefault()
          void create()
        }}
      >
        <TextField
          ref={field}
          label={tr('企业名称')}
          value={name}
          onChange={(typed) => {
            joining.type(typed)
            setError(undefined)
          }}
          readOnly={busy}
          {...(error && { error })}
        />
      </form>
    </Sheet>
  )
}

import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { AccountController } from '#relay/http/signIn.ts'
import { noteTags } from '#shared/notebook/saveText.ts'
import { IconButton } from '../kit/IconButton.tsx'
import { saveToNotebookWithToast } from './saveToNotebook.ts'

/** Under a reply; for those who have a controller and a text that isn't blank. */
export function SaveToNotebookButton({ ctl, text }: { ctl: AccountController; text: string }) {
  const tr = useTr()
  const [busy, setBusy] = useState(false)
  return (
    <IconButton
      icon="book"
      size={16}
      tone="faint"
      label={tr('保存到笔记本')}
      disabled={busy}
      onClick={async (event) => {
        event.stopPropagation()
        setBusy(true)
        await saveToNotebookWithToast(ctl, noteTags.ai, text)
        setBusy(false)
      }}
    />
  )
}

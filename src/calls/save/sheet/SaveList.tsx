/*
 * Lists the calls being saved, one row each, with what the phone still holds as the subtitle.
 */
import { useTr } from '#i18n/locale.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import type { SavesView } from './AccountSaves.ts'
import styles from './SaveList.module.css'
import { type SaveActions, SaveRow } from './SaveRow.tsx'
import { heldOnPhoneText, savedText } from './saveTexts.ts'

interface Props extends SaveActions {
  view: SavesView
  close: Close
}

/**
 * The news of a saved call appears only once no entry is left; until then the rows speak. All
 * other props are the row's actions and are passed on untouched.
 */
export function SaveList({ view: { entries, saved }, close, ...actions }: Props) {
  const tr = useTr()
  return (
    <Sheet title={tr('通话录音保存')} subtitle={heldOnPhoneText(entries, tr)} close={close}>
      {entries.length === 0 && saved && (
        <p className={styles.saved} role="status">
          {savedText(saved.audio, tr)}
        </p>
      )}
      <ul>
        {entries.map((entry) => (
          <SaveRow key={entry.callId} entry={entry} {...actions} />
        ))}
      </ul>
    </Sheet>
  )
}

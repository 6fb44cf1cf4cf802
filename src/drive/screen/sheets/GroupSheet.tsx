/*
 * Lists the user's groups and shares either one given item or the current selection into the group
 * that is tapped. The groups come from a store that is refreshed when the sheet appears, while the
 * search works here on the rows already loaded. Choosing a group closes the sheet first and then
 * starts the share.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useGroupNotes } from '#im/data/chats/useGroupNotes.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Listed } from '#ui/kit/Listed.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { sheetSearchThreshold } from '#ui/sheets/SelectSheet.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import type { Drive } from '../../files/openDrive.ts'
import type { DriveFile, DriveFolder } from '../../files/records.ts'
import styles from './sheets.module.css'

interface Props {
  drive: Drive
  /** Without one it is for what is selected. */
  item?: DriveFile | DriveFolder | undefined
  close: Close
}

/** Asks into which group something is shared. */
export function GroupSheet({ close, drive, item }: Props) {
  const { actions, selection } = drive
  const tr = useTr()
  const notes = useGroupNotes(drive.signIn.ctl)
  // Kept from the first render, so the subscription and the refresh below stay with one and the
  // same store.
  const [groups] = useState(drive.groups)
  const list = useStore(groups)
  // The void matters: React takes what an effect returns for its cleanup, and a promise is none.
  useEffect(() => void groups.refresh(), [groups])
  // Subscribes to the count alone; it is shown in the title when no item was given.
  const selected = useStore(selection, ({ files }) => files.length)
  const { applied, inputProps } = useSearchBox()
  const wanted = applied.toLowerCase()
  // Both sides are in lower case, so “Dev” finds “devops”. An empty search is part of every title
  // and leaves all rows. Rows that exist but don't match get a text of their own inside the list,
  // apart from the one for having no groups.
  const found = list.rows.filter(({ title }) => title.toLowerCase().includes(wanted))
  const choose = (conv: string) => {
    close()
    void (item ? actions.shareDriveItemToGroup(item, conv) : actions.shareSelection(conv))
  }
  return (
    <Sheet
      title={item ? tr('分享到群文件') : `${tr('分享到群文件')} · ${selected}`}
      close={close}
      tall={list.rows.length > sheetSearchThreshold}
    >
      {list.rows.length > sheetSearchThreshold && (
        <div className={styles.search}>
          <SearchField {...inputProps} placeholder={tr('搜索')} />
        </div>
      )}
      <Listed list={list} onRetry={() => void groups.retry()} scene="code" empty={tr('你还没有加入任何群')}>
        {found.length === 0 && <p className={styles.none}>{tr('没有匹配项')}</p>}
        {found.length > 0 && (
          <div ref={ignoreEarlyTaps} className={styles.well}>
            {found.map(({ id, title }) => (
              <Row
                key={id}
                icon="users"
                title={title}
                note={notes.get(id)}
                leads="nowhere"
                onClick={() => choose(id)}
              />
            ))}
          </div>
        )}
      </Listed>
    </Sheet>
  )
}

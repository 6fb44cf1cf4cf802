import { useTr } from '#i18n/locale.ts'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { sheetSearchThreshold } from '#ui/sheets/SelectSheet.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import type { Group } from '../../files/groupChoice.ts'
import type { Drive } from '../../files/openDrive.ts'
import type { DriveFile, DriveFolder } from '../../files/records.ts'
import styles from './sheets.module.css'

interface Props {
  drive: Drive
  groups: readonly Group[]
  /** Without one it is for what is selected. */
  item?: DriveFile | DriveFolder | undefined
  close: Close
}

/** Asks into which group something is shared. */
export function GroupSheet({ close, drive, groups, item }: Props) {
  const { actions, selection } = drive
  const tr = useTr()
  const selected = useStore(selection, ({ files }) => files.length)
  const { applied, inputProps } = useSearchBox()
  const wanted = applied.toLowerCase()
  const found = groups.filter(({ title }) => title.toLowerCase().includes(wanted))
  const choose = (conv: string) => {
    close()
    void (item ? actions.shareDriveItemToGroup(item, conv) : actions.shareSelection(conv))
  }
  return (
    <Sheet
      title={item ? tr('分享到群文件') : `${tr('分享到群文件')} · ${selected}`}
      close={close}
      tall={groups.length > sheetSearchThreshold}
    >
      {groups.length > sheetSearchThreshold && (
        <div className={styles.search}>
          <SearchField {...inputProps} placeholder={tr('搜索')} />
        </div>
      )}
      {found.length === 0 && <p className={styles.none}>{tr('没有匹配项')}</p>}
      {found.length > 0 && (
        <div className={styles.well}>
          {found.map(({ id, title }) => (
            <Row key={id} icon="users" title={title} leads="nowhere" onClick={() => choose(id)} />
          ))}
        </div>
      )}
    </Sheet>
  )
}

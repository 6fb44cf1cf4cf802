/*
 * Lists the files of a drive listing in a tall sheet and shares the tapped one into the open
 * conversation. The listing is a store that does the loading, searching and paging; the component
 * subscribes to it and to its files, and hands typed text, applied searches and retries back to
 * it.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Listed } from '#ui/kit/Listed.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { sheetSearchThreshold } from '#ui/sheets/SelectSheet.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { formatByteSize } from '../../files/byteSize.ts'
import type { Drive } from '../../files/openDrive.ts'
import { DriveFileTile } from '../DriveTile.tsx'
import { LoadMore } from '../LoadMore.tsx'
import styles from './sheets.module.css'

/** Shares a file of the user's own drive into the group that is open. */
export function AttachSheet({ close, drive }: { drive: Drive; close: Close }) {
  const { actions, conv } = drive
  const tr = useTr()
  // In state, so that later renders go on with the listing from the first one, whatever the drive
  // then holds.
  const [listing] = useState(drive.own)
  const { isKnown, searchText } = useStore(listing)
  const files = useStore(listing.files)
  const isSearching = searchText !== ''
  // Once there it stays, however little a search finds.
  const [hasSearch, setHasSearch] = useState(false)
  // Setting state while rendering makes React render again at once; the check of hasSearch keeps
  // that from going round forever.
  if (!hasSearch && files.rows.length > sheetSearchThreshold) setHasSearch(true)
  return (
    <Sheet title={tr('从云盘分享到群')} close={close} tall>
      {hasSearch && (
        <div className={styles.search}>
          <SearchField
            value={searchText}
            placeholder={tr('搜索')}
            onChange={listing.type}
            onApply={listing.search}
          />
        </div>
      )}
      <Listed
        list={{ ...files, isLoaded: isKnown || files.isLoaded }}
        onRetry={() => void listing.files.retry()}
        scene="code"
        empty={tr(isSearching ? '没有匹配项' : '云盘根目录还没有文件')}
      >
        <div className={styles.well}>
          {files.rows.map((file) => (
            <Row
              key={file.id}
              leading={<DriveFileTile name={file.name} />}
              title={file.name}
              note={formatByteSize(file.size)}
              leads="nowhere"
              onClick={() => {
                // The share goes on after the sheet is told to close, and nothing here waits for
                // its answer. Without an open conversation a tap just closes.
                close()
                if (conv !== undefined) void actions.shareDriveItemToGroup(file, conv)
              }}
            />
          ))}
        </div>
      </Listed>
      <LoadMore list={listing.files} />
    </Sheet>
  )
}

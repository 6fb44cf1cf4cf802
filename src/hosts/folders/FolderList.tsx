/*
 * Renders a listing that its parent has loaded: rows report a path or an entry through the
 * callbacks, and the parent answers with new props. Loading hides everything else, while an error
 * and a listing can show together, so a failed action needn't blank the folder. The list of drives
 * is a listing whose path is drivesPath; it has no row upwards, and its entries can't be held for
 * deletion.
 */
import { useTr } from '#i18n/locale.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import { DirectoryRow } from './DirectoryRow.tsx'
import styles from './FolderList.module.css'
import { type DirectoryEntry, type DirectoryListing, drivesPath, entryPath } from './listing.ts'
import { type NewFolder, NewFolderRow } from './NewFolderRow.tsx'
import { SmallIcon } from './SmallIcon.tsx'

interface Props {
  listing: DirectoryListing | undefined
  isLoading: boolean
  /**
   * With isUnread the text is introduced as a failure to read the folder; other errors stand
   * alone.
   */
  error: { text: string; isUnread: boolean } | undefined
  onOpen: (path: string) => void
  newFolder: NewFolder
  /** What can be done with files; without it they are only shown. */
  files?: {
    /** One is on its way. */
    isBusy: boolean
    onDownload: (path: string) => void
    /**
     * Gets the entry itself, not its whole path as onDownload does.
     */
    onDelete: (entry: DirectoryEntry) => void
  }
}

/** What is in a folder. */
export function FolderList({ listing, isLoading, error, onOpen, newFolder, files }: Props) {
  const tr = useTr()
  if (isLoading)
    return (
      <p className={styles.loading} role="status">
        <Spinner /> {tr('读取目录中…')}
      </p>
    )
  return (
    <>
      {error && (
        <div className={styles.error}>
          <Notice tone="danger">
            {error.isUnread && tr('无法读取此目录：')}
            {tr(error.text)}
          </Notice>
        </div>
      )}
      {listing && (
        <>
          {listing.path === drivesPath && <p className={styles.hint}>{tr('选择一个盘符进入:')}</p>}
          <Card>
            {listing.path !== drivesPath && <UpRow listing={listing} onOpen={onOpen} />}
            {newFolder.isPossible && <NewFolderRow {...newFolder} />}
            <Entries listing={listing} onOpen={onOpen} files={files} />
          </Card>
          {listing.entries.length === 0 && <p className={styles.empty}>{tr('（空目录）')}</p>}
        </>
      )}
    </>
  )
}

/**
 * A folder that is its own parent has nowhere to go up to, so the row is disabled. Where the
 * parent is drivesPath, the row is labelled as leading to all drives.
 */
function UpRow({ listing: { path, parent }, onOpen }: Pick<Props, 'onOpen'> & { listing: DirectoryListing }) {
  const tr = useTr()
  return (
    <Row
      leading={<SmallIcon name="arrowUp" />}
      title={<span className={styles.up}>{parent === drivesPath ? tr('所有盘符') : tr('上级目录')}</span>}
      leads="nowhere"
      disabled={parent === path}
      onClick={() => onOpen(parent)}
    />
  )
}

function Entries({
  listing,
  onOpen,
  files,
}: Pick<Props, 'onOpen' | 'files'> & { listing: DirectoryListing }) {
  const tr = useTr()
  const { entries, path } = listing
  // Only the first count entries are rendered, and the element that end refers to follows them
  // while more are left. With a count of 100 and 250 entries, that is 100 rows and the element;
  // once the count reaches 250, the element goes.
  const { count, end } = useGrowingCount(path)
  const isDrives = path === drivesPath
  return (
    <>
      {entries.slice(0, count).map((entry) => {
        const whole = entryPath(listing, entry.name)
        // Stays undefined without files or among drives, and DirectoryRow then passes no hold on
        // to its row.
        const onLong = files && !isDrives ? () => files.onDelete(entry) : undefined
        if (entry.dir)
          return (
            <DirectoryRow
              key={entry.name}
              icon={isDrives ? 'drive' : 'folder'}
              name={entry.name}
              onOpen={() => onOpen(whole)}
              onLong={onLong}
            />
          )
        // Where files are only shown, a file gets a plain row without a press, while folders can
        // still be opened.
        if (!files) return <Row key={entry.name} icon="file" title={entry.name} />
        return (
          <DirectoryRow
            key={entry.name}
            icon="file"
            name={entry.name}
            tooltip={tr('点击下载到手机,长按可删除')}
            downloads
            disabled={files.isBusy}
            onOpen={() => files.onDownload(whole)}
            onLong={onLong}
          />
        )
      })}
      {count < entries.length && <div ref={end} />}
    </>
  )
}

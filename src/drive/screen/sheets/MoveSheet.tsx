/*
 * Lets the user walk through folders and moves one file into the folder where the walk has ended.
 * The path in the listing store is the only record of where that is: opening a folder, the crumbs
 * and the row for going up all change it through the listing, and the button reads its target from
 * it.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Listed } from '#ui/kit/Listed.tsx'
import { Row } from '#ui/kit/Row.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import type { Drive } from '../../files/openDrive.ts'
import type { DriveFile } from '../../files/records.ts'
import styles from './sheets.module.css'

interface Props {
  drive: Drive
  file: DriveFile
  close: Close
}

/** Leads through the folders to where a file is to go. */
export function MoveSheet({ close, drive, file }: Props) {
  const { actions } = drive
  const tr = useTr()
  const [listing] = useState(drive.another)
  // With a path of A and B the crumbs are root, A and B at depths 0, 1 and 2. The last is
  // disabled, for its depth equals the path's length; a tap on A cuts the path to 1, as the row
  // for going up does.
  const { folders, isKnown, path } = useStore(listing)
  // Loading and errors belong to the files of the listing, folders to the listing itself; the list
  // below gets both joined.
  const { error, isLoading } = useStore(listing.files)
  const [isBusy, setBusy] = useState(false)
  // Undefined at the root, where the path is empty; moveFile then gets no folder id.
  const target = path.at(-1)
  // The sheet stays, with its button busy, until moveFile has resolved. Busy isn't taken back, as
  // closing follows.
  const move = async () => {
    setBusy(true)
    await actions.moveFile(file, target?.id)
    close()
  }
  return (
    <Sheet
      title={`${tr('移动')}「${file.name}」`}
      wrapsTitle
      tall
      close={close}
      actions={
        <Button
          size="tall"
          kind="primary"
          busy={isBusy}
          disabled={target?.id === file.folder}
          onClick={() => void move()}
        >
          {`${tr('移动到这里(')}${target?.name ?? tr('根目录')})`}
        </Button>
      }
    >
      <ol className={styles.crumbs}>
        {[{ id: '', name: tr('根目录') }, ...path].map(({ id, name }, depth) => (
          <li key={id}>
            <button type="button" disabled={depth === path.length} onClick={() => listing.cutPath(depth)}>
              {name}
            </button>
          </li>
        ))}
      </ol>
      {path.length > 0 && (
        <div className={styles.well}>
          <Row
            icon="chevronUp"
            title={tr('上级目录')}
            leads="nowhere"
            onClick={() => listing.cutPath(path.length - 1)}
          />
        </div>
      )}
      <Listed
        list={{ rows: folders, isLoaded: isKnown, isLoading, error }}
        onRetry={() => void listing.files.retry()}
        scene="code"
        empty={tr('这一层没有子文件夹')}
      >
        <div className={styles.well}>
          {folders.map((folder) => (
            <Row
              key={folder.id}
              icon="folder"
              title={folder.name}
              onClick={() => listing.openFolder(folder)}
            />
          ))}
        </div>
      </Listed>
    </Sheet>
  )
}

/*
 * Draws the place in the drive where the user stands: a bar on top, the folder and file rows, the
 * button for the next page and, at the top of the user's own drive, the way into the trash. The
 * listing store holds the place and the loaded files, and `shownItems` makes of both the folders
 * and files to draw. A `conv` marks a group's drive; without one it is the user's own. The trash
 * is a tab of the same listing, so it goes through the same list with other rows.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Listed } from '#ui/kit/Listed.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { useStore } from '#ui/useStore.ts'
import type { Drive } from '../files/openDrive.ts'
import { shownItems } from '../files/shownItems.ts'
import { DriveLocationBar } from './DriveLocationBar.tsx'
import styles from './DrivePlace.module.css'
import { DriveFileRow, DriveFolderRow, TrashFolderRow } from './DriveRows.tsx'
import { LoadMore } from './LoadMore.tsx'

/** All that lies where the user is in the drive. */
export function DrivePlace({ drive }: { drive: Drive }) {
  const tr = useTr()
  const { conv, listing, selection, thumbnails } = drive
  const view = useStore(listing)
  const loaded = useStore(listing.files)
  const { isSelecting } = useStore(selection)
  // One key for the whole list, so uncovering the button of one row covers that of another.
  const [openRow, setOpenRow] = useState<string | null>(null)

  const { isKnown, path, query, searchText, tab, trashCount } = view
  const isTrash = tab === 'trash'
  const { folders, files } = shownItems(view, loaded.rows, conv)
  // Runs again whenever the loaded rows change, so files that come later get their small pictures
  // too. None are asked for while the trash is open.
  useEffect(() => {
    if (!isTrash) thumbnails.want(loaded.rows)
  }, [thumbnails, loaded.rows, isTrash])

  // The rest of a group's files may still have what is searched for.
  const isSearchedOn = query !== '' && conv !== undefined && loaded.more
  // Folder keys begin with `folder `, both here as `openRow` and as React keys below, so a folder
  // and a file with the same id are never taken for each other.
  const rows = { drive, openRow, onOpenRow: setOpenRow }
  // With a search in a group, no match among the loaded rows and `more` still true, `isLoaded`
  // below is false, even if the first page is there. Only the last page settles that nothing was
  // found.
  return (
    <>
      {isTrash ? (
        <div className={styles.trash}>
          <Button size="small" icon="chevronLeft" onClick={() => listing.openTab('files')}>
            {tr('回到云盘')}
          </Button>
          <span>{tr('7 天后自动清除')}</span>
        </div>
      ) : (
        <DriveLocationBar drive={drive} count={folders.length + files.length} />
      )}
      <Listed
        list={{
          ...loaded,
          rows: [...folders, ...files],
          isLoaded: (isKnown || loaded.isLoaded) && !isSearchedOn,
        }}
        onRetry={() => void listing.files.retry()}
        scene="code"
        empty={
          <Nothing
            isTrash={isTrash}
            isSearching={searchText !== ''}
            isGroup={conv !== undefined}
            isTop={path.length === 0}
          />
        }
        {...(!isTrash &&
          !searchText && { action: { label: tr('上传文件'), onClick: () => void drive.upload() } })}
      >
        <div className={styles.list}>
          <Card>
            {folders.map((folder) =>
              isTrash ? (
                <TrashFolderRow key={`folder ${folder.id}`} {...rows} folder={folder} />
              ) : (
                <DriveFolderRow key={`folder ${folder.id}`} {...rows} folder={folder} />
              ),
            )}
            {files.map((file) => (
              <DriveFileRow key={file.id} {...rows} file={file} />
            ))}
          </Card>
        </div>
      </Listed>
      <LoadMore list={listing.files} />
      {conv === undefined && !isTrash && path.length === 0 && !isSelecting && (
        <div className={styles.toTrash}>
          <Card>
            <Row
              icon="trash"
              title={tr('回收站')}
              value={trashCount || (isKnown && tr('空'))}
              onClick={() => listing.openTab('trash')}
            />
          </Card>
        </div>
      )}
    </>
  )
}

interface NothingProps {
  isTrash: boolean
  isSearching: boolean
  isGroup: boolean
  /** Not within a folder. */
  isTop: boolean
}

/**
 * The order of the checks decides: the trash comes before a search, and a search before the plain
 * words. An empty folder inside a group reads 还没有文件 with the group's hint, while the group's top
 * reads 群里还没有文件.
 */
function Nothing({ isTrash, isSearching, isGroup, isTop }: NothingProps) {
  const tr = useTr()
  if (isTrash) return tr('回收站是空的')
  // A group's relay can't search: only what lies here was looked through.
  if (isSearching) return tr(isGroup ? '这个文件夹里没有匹配的文件' : '没有找到匹配的文件')
  return (
    <>
      {tr(isGroup && isTop ? '群里还没有文件' : '还没有文件')}
      <br />
      <small>{tr(isGroup ? '上传,或把云盘里的文件分享进来' : '支持秒传与断点续传')}</small>
    </>
  )
}

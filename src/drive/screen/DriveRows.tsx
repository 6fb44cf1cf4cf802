/*
 * Draws one row for each folder or file, with its tile, name and note, and decides what a tap, a
 * swipe and the button at its end do. Taps and buttons mostly open a sheet through the desk, while
 * a swipe deletes through the actions. Which row is uncovered is held by the parent and comes in
 * as `openRow`. While files are being selected, a file row turns into a checkbox and a folder row
 * loses its deletion and its button.
 */
import { type ReactNode, useId } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { useNow } from '#ui/useNow.ts'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import { mayChange } from '../files/driveRights.ts'
import type { Drive } from '../files/openDrive.ts'
import type { DriveFile, DriveFolder } from '../files/records.ts'
import { fileNote, folderNote, trashFileNote, trashFolderNote } from '../files/rowNotes.ts'
import { SwipeDeleteRow } from '../lists/SwipeDeleteRow.tsx'
import styles from './DriveRows.module.css'
import { DriveFileTile, DriveFolderTile } from './DriveTile.tsx'
import { MiddleCut } from './MiddleCut.tsx'

/** The trash says how long it keeps something. */
const hourMs = 3_600_000

interface Rows {
  drive: Drive
  /** The one whose button is uncovered. */
  openRow: string | null
  onOpenRow: (key: string | null) => void
}

/**
 * A tap leads into the folder rather than to a sheet. The sheet hangs on the button at the end,
 * which is there only in the user's own drive; in a group an arrow takes its place.
 */
export function DriveFolderRow({ drive, folder, openRow, onOpenRow }: Rows & { folder: DriveFolder }) {
  const { actions, conv, desk, listing, selection } = drive
  const tr = useTr()
  const today = useToday()
  const nameId = useId()
  const manage = useStore(listing, (view) => view.manage)
  const isSelecting = useStore(selection, (view) => view.isSelecting)
  const isGroup = conv !== undefined
  const rowKey = `folder ${folder.id}`
  // Without this right `onDelete` is left out altogether, rather than passed as undefined.
  const mayDelete = !isSelecting && mayChange({ conv, manage, me: listing.me }, folder)
  return (
    <SwipeDeleteRow
      rowKey={rowKey}
      open={openRow === rowKey}
      onOpenChange={onOpenRow}
      onTap={() => listing.openFolder(folder)}
      {...(mayDelete && {
        // The row is covered before the deletion starts, so its button doesn't stay uncovered
        // should the folder remain in the list.
        onDelete: () => {
          onOpenRow(null)
          void actions.deleteDriveFolder(folder)
        },
      })}
      {...(!isGroup &&
        !isSelecting && {
          action: (
            <More onClick={() => desk.open({ kind: 'folder', folder })} label={tr('更多')} about={nameId} />
          ),
        })}
    >
      <DriveFolderTile />
      <Words
        id={nameId}
        name={folder.name}
        note={<Note drive={drive} write={(nameOf) => folderNote(folder, nameOf, today)} />}
      />
      {isGroup && <Icon name="chevronRight" size={16} />}
    </SwipeDeleteRow>
  )
}

/**
 * A folder in the trash can't be entered or swiped away: `open` stays false and no `onDelete` is
 * passed. The tap and the button both lead to the sheet that restores or purges it.
 */
export function TrashFolderRow({ drive, folder }: Rows & { folder: DriveFolder }) {
  const tr = useTr()
  const now = useNow(hourMs)
  const nameId = useId()
  const open = () => drive.desk.open({ kind: 'trashFolder', folder })
  return (
    <SwipeDeleteRow
      rowKey={`folder ${folder.id}`}
      open={false}
      onOpenChange={() => {}}
      onTap={open}
      action={<More onClick={open} label={tr('更多')} about={nameId} />}
    >
      <DriveFolderTile isTrashed />
      <Words id={nameId} name={folder.name} note={trashFolderNote(folder, now)} />
    </SwipeDeleteRow>
  )
}

export function DriveFileRow({ drive, file, openRow, onOpenRow }: Rows & { file: DriveFile }) {
  const { actions, conv, desk, listing, selection, thumbnails } = drive
  const tr = useTr()
  const today = useToday()
  const nameId = useId()
  const manage = useStore(listing, (view) => view.manage)
  const isTrash = useStore(listing, ({ tab }) => tab === 'trash')
  // Only the note of a trashed file is written from `now`, so the hourly clock is tied to the
  // trash. Other notes go by `today`.
  const now = useNow(hourMs, isTrash)
  const isSelecting = useStore(selection, (view) => view.isSelecting)
  // Compared by id, not by object, so a file that was read anew from the relay still counts as
  // selected.
  const isSelected = useStore(selection, ({ files }) => files.some(({ id }) => id === file.id))
  const isBusy = useStore(selection, (view) => view.isBusy)
  const url = useStore(thumbnails, ({ urls }) => urls[file.id])
  // Unlike in the folder row, this doesn't look at `isSelecting`, because the right also decides
  // whether the checkbox can be ticked.
  const mayDelete = mayChange({ conv, manage, me: listing.me }, file)
  // Shared by both forms of the row, so name, picture and note stay the same when selecting begins
  // or ends.
  const content = (
    <>
      <DriveFileTile name={file.name} url={url} onBroken={() => thumbnails.renew(file.id)} />
      <Words
        id={nameId}
        name={file.name}
        note={
          isTrash ? (
            trashFileNote(file, now)
          ) : (
            <Note drive={drive} write={(nameOf) => fileNote(file, nameOf, today)} />
          )
        }
      />
    </>
  )
  // This return must stay below all the hooks: React needs them in the same order at each render,
  // and `isSelecting` changes while the row is mounted.
  if (isSelecting) {
    return (
      <div className={styles.choice}>
        <Checkbox
          round
          checked={isSelected}
          disabled={!mayDelete || isBusy}
          onChange={() => selection.toggle(file)}
        >
          <span className={styles.chosen}>{content}</span>
        </Checkbox>
      </div>
    )
  }
  const open = () => desk.open({ kind: 'file', file })
  return (
    <SwipeDeleteRow
      rowKey={file.id}
      open={openRow === file.id}
      onOpenChange={onOpenRow}
      onTap={open}
      {...(mayDelete && {
        // Covers the row first, as for folders, then leaves the deletion to run by itself.
        onDelete: () => {
          onOpenRow(null)
          void actions.deleteDriveFile(file)
        },
      })}
      action={<More onClick={open} label={tr('更多')} about={nameId} />}
    >
      {content}
    </SwipeDeleteRow>
  )
}

interface MoreProps {
  onClick: () => void
  label: string
  /** Where the name of the file stands. */
  about: string
}

/**
 * The label is the same on each row, so the file's or folder's name is added as the description. A
 * screen reader can then tell one button from the next.
 */
const More = ({ about, label, onClick }: MoreProps) => (
  <IconButton icon="dots" tone="faint" label={label} aria-describedby={about} onClick={onClick} />
)

interface NoteProps {
  drive: Drive
  /**
   * Gets `nameOf` only in a group, where a note may name the person; in the user's own drive it is
   * called with nothing.
   */
  write: (nameOf?: (account: string) => string) => string
}

/**
 * The choice is made between components because a hook can't be called conditionally. The user's
 * own drive thus never subscribes to the contacts.
 */
const Note = (props: NoteProps) =>
  props.drive.conv === undefined ? props.write() : <NoteWithName {...props} />

const NoteWithName = ({ drive, write }: NoteProps) =>
  write(useContactNameResolver(drive.signIn.ctl).displayNameOf)

/**
 * The id goes on the name alone, without the note, as the buttons point to it for their
 * description.
 */
const Words = ({ id, name, note }: { id: string; name: string; note: ReactNode }) => (
  <span className={styles.words}>
    <MiddleCut id={id} name={name} />
    <small>{note}</small>
  </span>
)

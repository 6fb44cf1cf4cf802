/*
 * Shows whichever sheet the desk holds over the drive. `Opened` hands on the sheet and the
 * function that closes it, and `OpenSheet` picks the component by `kind`. Sheets with choices turn
 * the file or folder into a list of labelled actions, which `Choices` runs and then reports
 * through `onChosen`, here bound to `close`. A choice may open another sheet by giving the desk a
 * new one, as 新建文件夹 does.
 */
import { useTr } from '#i18n/locale.ts'
import { type Close, Opened } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import type { DriveSheet } from '../files/DriveDesk.ts'
import { driveFileActions } from '../files/fileActions.ts'
import type { Drive } from '../files/openDrive.ts'
import type { DriveFile, DriveFolder } from '../files/records.ts'
import { DriveFileTile, DriveFolderTile } from './DriveTile.tsx'
import { AttachSheet } from './sheets/AttachSheet.tsx'
import { type Choice, Choices } from './sheets/Choices.tsx'
import { GroupSheet } from './sheets/GroupSheet.tsx'
import { MoveSheet } from './sheets/MoveSheet.tsx'
import { NameSheet } from './sheets/NameSheet.tsx'

/** The sheet that lies over the drive, if any. */
export const DriveSheets = ({ drive }: { drive: Drive }) => (
  <Opened over={drive.desk.sheet}>
    {(sheet, close) => <OpenSheet drive={drive} sheet={sheet} close={close} />}
  </Opened>
)

interface Props {
  drive: Drive
  close: Close
}

/**
 * `kind` narrows the union, so each case can reach just the fields that its sheet carries. A new
 * kind in `DriveSheet` needs a case here, or nothing is drawn for it.
 */
function OpenSheet({ sheet, ...props }: Props & { sheet: DriveSheet }) {
  switch (sheet.kind) {
    case 'file':
      return <FileSheet {...props} file={sheet.file} />
    case 'folder':
      return <FolderSheet {...props} folder={sheet.folder} />
    case 'trashFolder':
      return <TrashFolderSheet {...props} folder={sheet.folder} />
    case 'new':
      return <NewSheet {...props} />
    case 'name':
      return <NameSheet {...props} sheet={sheet} />
    case 'move':
      return <MoveSheet {...props} file={sheet.file} />
    case 'groups':
      return <GroupSheet {...props} item={sheet.item} />
    case 'attach':
      return <AttachSheet {...props} />
  }
}

function FileSheet({ close, drive, file }: Props & { file: DriveFile }) {
  const { actions, conv, desk, listing, thumbnails } = drive
  // Read from the store rather than kept from the moment of the tap, so the choices follow when
  // the user's rights or the tab change under an open sheet.
  const { manage, tab } = useStore(listing)
  const url = useStore(thumbnails, ({ urls }) => urls[file.id])
  // What is offered depends on the rights and the tab as well as the file. A plain member who
  // opens somebody else's file in a group can copy it to their own drive, but finds no 删除.
  const choices = driveFileActions(file, { actions, conv, desk, manage, me: listing.me, tab })
  return (
    <Sheet
      title={file.name}
      wrapsTitle
      leading={<DriveFileTile name={file.name} url={url} onBroken={() => thumbnails.renew(file.id)} />}
      close={close}
    >
      <Choices choices={choices} onChosen={close} />
    </Sheet>
  )
}

/**
 * No right is checked here, as `DriveFolderRow` shows the button that leads to this sheet only
 * outside groups.
 */
function FolderSheet({ close, drive, folder }: Props & { folder: DriveFolder }) {
  const { actions } = drive
  const choices: Choice[] = [
    { icon: 'users', label: '分享整个文件夹到群', run: () => actions.chooseGroupFor(folder) },
    { icon: 'trash', label: '删除', danger: true, run: () => actions.deleteDriveFolder(folder) },
  ]
  return (
    <Sheet title={folder.name} wrapsTitle leading={<DriveFolderTile />} close={close}>
      <Choices choices={choices} onChosen={close} />
    </Sheet>
  )
}

/**
 * The counterpart for the trash: the same layout with a dimmable tile, and choices that either
 * bring the folder back with its files or remove it for good.
 */
function TrashFolderSheet({ close, drive, folder }: Props & { folder: DriveFolder }) {
  const { actions } = drive
  const choices: Choice[] = [
    { icon: 'undo', label: '恢复(连同夹内文件)', run: () => actions.restoreFolder(folder) },
    { icon: 'trash', label: '彻底删除', danger: true, run: () => actions.purgeTrashFolder(folder) },
  ]
  return (
    <Sheet title={folder.name} wrapsTitle leading={<DriveFolderTile isTrashed />} close={close}>
      <Choices choices={choices} onChosen={close} />
    </Sheet>
  )
}

function NewSheet({ close, drive }: Props) {
  const tr = useTr()
  const { desk } = drive
  // `drive.upload` is passed on without a wrapper and is no longer called on `drive`, so it must
  // not rely on `this`. The second choice opens the `name` sheet without naming a file or folder.
  const choices: Choice[] = [
    { icon: 'upload', label: '上传文件', run: drive.upload },
    { icon: 'folder', label: '新建文件夹', run: () => desk.open({ kind: 'name' }) },
  ]
  return (
    <Sheet title={tr('新建')} close={close}>
      <Choices choices={choices} onChosen={close} />
    </Sheet>
  )
}

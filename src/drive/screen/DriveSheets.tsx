import { useTr } from '#i18n/locale.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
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
export function DriveSheets({ drive }: { drive: Drive }) {
  const { sheet } = useStore(drive.desk)
  switch (sheet?.kind) {
    case 'file':
      return <FileSheet drive={drive} file={sheet.file} />
    case 'folder':
      return <FolderSheet drive={drive} folder={sheet.folder} />
    case 'trashFolder':
      return <TrashFolderSheet drive={drive} folder={sheet.folder} />
    case 'new':
      return <NewSheet drive={drive} />
    case 'name':
      return <NameSheet drive={drive} sheet={sheet} />
    case 'move':
      return <MoveSheet drive={drive} sheet={sheet} />
    case 'groups':
      return <GroupSheet drive={drive} groups={sheet.groups} item={sheet.item} />
    case 'attach':
      return <AttachSheet drive={drive} />
    default:
      return null
  }
}

function FileSheet({ drive, file }: { drive: Drive; file: DriveFile }) {
  const { actions, conv, desk, listing, thumbnails } = drive
  const { manage, tab } = useStore(listing)
  const url = useStore(thumbnails, ({ urls }) => urls[file.id])
  const choices = driveFileActions(file, { actions, conv, desk, manage, me: listing.me, tab })
  return (
    <Sheet
      title={file.name}
      wrapsTitle
      leading={<DriveFileTile name={file.name} url={url} onBroken={() => thumbnails.renew(file.id)} />}
      close={desk.close}
    >
      <Choices choices={choices} onChosen={desk.close} />
    </Sheet>
  )
}

function FolderSheet({ drive, folder }: { drive: Drive; folder: DriveFolder }) {
  const { actions, desk } = drive
  const choices: Choice[] = [
    { icon: 'users', label: '分享整个文件夹到群', run: () => actions.chooseGroupFor(folder) },
    { icon: 'trash', label: '删除', danger: true, run: () => actions.deleteDriveFolder(folder) },
  ]
  return (
    <Sheet title={folder.name} wrapsTitle leading={<DriveFolderTile />} close={desk.close}>
      <Choices choices={choices} onChosen={desk.close} />
    </Sheet>
  )
}

function TrashFolderSheet({ drive, folder }: { drive: Drive; folder: DriveFolder }) {
  const { actions, desk } = drive
  const choices: Choice[] = [
    { icon: 'undo', label: '恢复(连同夹内文件)', run: () => actions.restoreFolder(folder) },
    { icon: 'trash', label: '彻底删除', danger: true, run: () => actions.purgeTrashFolder(folder) },
  ]
  return (
    <Sheet title={folder.name} wrapsTitle leading={<DriveFolderTile isTrashed />} close={desk.close}>
      <Choices choices={choices} onChosen={desk.close} />
    </Sheet>
  )
}

function NewSheet({ drive }: { drive: Drive }) {
  const tr = useTr()
  const { desk } = drive
  const choices: Choice[] = [
    { icon: 'upload', label: '上传文件', run: drive.upload },
    { icon: 'folder', label: '新建文件夹', run: () => desk.open({ kind: 'name' }) },
  ]
  return (
    <Sheet title={tr('新建')} close={desk.close}>
      <Choices choices={choices} onChosen={desk.close} />
    </Sheet>
  )
}

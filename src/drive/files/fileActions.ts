/*
 * Builds the menu for one file as labelled choices, each with a `run` closure that does nothing
 * until it is called. The trash is decided first, then the user's own drive, then the rights
 * within a group, and each case returns its own fixed order. Moving and renaming only open a sheet
 * through the desk, while the other choices go straight to the actions.
 */
import type { Choice } from '../screen/sheets/Choices.tsx'
import type { DriveActions } from './DriveActions.ts'
import type { DriveDesk } from './DriveDesk.ts'
import type { DriveView } from './DriveListing.ts'
import { type DriveRights, mayChange } from './driveRights.ts'
import type { DriveFile } from './records.ts'

interface Parts extends DriveRights {
  tab: DriveView['tab']
  actions: DriveActions
  desk: Pick<DriveDesk, 'open'>
}

/** What can be done with a file where it lies. */
export function driveFileActions(file: DriveFile, place: Parts): readonly Choice[] {
  const { actions, conv, desk, tab } = place
  const remove = (label: string): Choice => ({
    icon: 'trash',
    label,
    danger: true,
    run: () => actions.deleteDriveFile(file),
  })
  // Checked before `conv` and the rights, so the trash offers the same two choices in a group as
  // in the own drive.
  if (tab === 'trash')
    return [{ icon: 'undo', label: '恢复', run: () => actions.restoreFile(file) }, remove('彻底删除')]
  const download: Choice = {
    icon: 'download',
    label: '下载',
    run: () => actions.downloadDriveFile(file),
  }
  const move: Choice = {
    icon: 'folder',
    label: '移动到…',
    run: () => desk.open({ kind: 'move', file }),
  }
  const rename: Choice = {
    icon: 'pencil',
    label: '重命名',
    run: () => desk.open({ kind: 'name', file }),
  }
  if (conv === undefined) {
    const share: Choice = {
      icon: 'users',
      label: '分享到群文件',
      run: () => actions.chooseGroupFor(file),
    }
    return [download, share, move, rename, remove('删除')]
  }
  const save: Choice = {
    icon: 'drive',
    label: '转存到我的云盘',
    run: () => actions.saveToOwnDrive(file),
  }
  if (!mayChange(place, file)) return [download, save]
  // Such a file still lies in its owner's drive, so moving is left out; the removal differs in its
  // label only and still runs `deleteDriveFile`.
  if (file.origin) return [download, save, rename, remove('取消分享')]
  return [download, save, rename, move, remove('删除')]
}

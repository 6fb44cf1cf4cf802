import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { cloudRelativeTime } from '../lists/cloudRelativeTime.ts'
import { formatByteSize } from './byteSize.ts'
import type { DriveFile, DriveFolder } from './records.ts'

const dayMs = 86_400_000

const joined = (parts: readonly (string | false | undefined)[]) => parts.filter(Boolean).join(' · ')

/** How long the trash keeps it; what is due still has this day. */
const daysLeft = ({ purgeAt = 0 }: DriveFile | DriveFolder, now: number) =>
  fillPlaceholders(tr('剩 {n} 天'), { n: Math.max(1, Math.ceil((purgeAt - now) / dayMs)) })

/** Who has shared it into the group. */
const sharedBy = (name: string) => fillPlaceholders(tr('{name} 分享'), { name })

export const trashFileNote = (file: DriveFile, now: number) =>
  joined([daysLeft(file, now), formatByteSize(file.size)])

export const trashFolderNote = (folder: DriveFolder, now: number) =>
  joined([tr('整个文件夹'), daysLeft(folder, now)])

/** How people are called; only in a group does it matter who brought something. */
type NameOf = (account: string) => string

export function fileNote(file: DriveFile, nameOf: NameOf | undefined, now?: number) {
  const { addedAt, addedBy, origin, size, updatedAt } = file
  const name = nameOf && addedBy && nameOf(addedBy)
  return joined([
    name && origin ? sharedBy(name) : name,
    cloudRelativeTime(nameOf ? addedAt : updatedAt, now),
    formatByteSize(size),
  ])
}

export function folderNote(folder: DriveFolder, nameOf: NameOf | undefined, now?: number) {
  const { addedBy, items, origin, updatedAt } = folder
  const name = nameOf && addedBy && nameOf(addedBy)
  if (name) return origin ? sharedBy(name) : fillPlaceholders(tr('{name} 创建'), { name })
  return joined([
    items !== undefined && fillPlaceholders(tr('{n} 项'), { n: items }),
    cloudRelativeTime(updatedAt, now),
  ])
}

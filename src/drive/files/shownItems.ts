import type { DriveListing, DriveView } from './DriveListing.ts'
import type { DriveFile } from './records.ts'

/** What is to be seen of what has come: a group's relay doesn't search. */
export function shownItems(
  { folders, query }: Pick<DriveView, 'folders' | 'query'>,
  files: readonly DriveFile[],
  conv: DriveListing['conv'],
) {
  if (conv === undefined || !query) return { folders, files }
  const wanted = query.toLowerCase()
  const isWanted = ({ name }: { name: string }) => name.toLowerCase().includes(wanted)
  return { folders: folders.filter(isWanted), files: files.filter(isWanted) }
}

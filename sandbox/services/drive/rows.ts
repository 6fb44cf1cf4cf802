/*
 * Shapes what the listings of own drives and groups send: pageOf cuts the items into pages with
 * the row makers it is given, fileRow is the row both build on, and signedAddress gives the
 * address for opening a file.
 */
import { object, oneOf, optional, ShapeError } from '../../core/shape.ts'
import { contentsOf } from './contents.ts'
import { type File, type Item, isFile } from './Space.ts'
import { type DriveVisit, isPicture } from './state.ts'

const pageLength = 40

/** A page of files; only the first one comes with folders. */
export function pageOf<FileRow, FolderRow>(
  items: readonly Item[],
  offset: number | undefined,
  rows: { file: (file: File) => FileRow; folder: (folder: Item) => FolderRow },
) {
  if (offset === 0) throw new ShapeError('query.offset is left out for the first page')
  // offset counts files, not pages or folders. With 52 files the first page has 40 and hasMore is
  // true; offset 40 gives the other 12, and 52 > 80 is false.
  const from = offset ?? 0
  const files = items.filter(isFile)
  return {
    files: files.slice(from, from + pageLength).map(rows.file),
    folders: from > 0 ? [] : items.filter((item) => !isFile(item)).map(rows.folder),
    hasMore: files.length > from + pageLength,
  }
}

export const fileRow = ({ id, name, content, folder, at }: File) => ({
  id,
  name,
  size: content.size,
  image: isPicture(name),
  updatedAt: at,
  ...(folder && { folder }),
})

export const thumbQuery = object({ thumb: optional(oneOf('1')) })

/** An absolute address that opens the file, or a picture's small copy, without a token. */
export function signedAddress(thumb: '1' | undefined, { base, world }: DriveVisit, file: File) {
  if (thumb && !isPicture(file.name)) throw new ShapeError(`${file.name} is no picture`)
  // The ticket is issued for a name and content, not for the file's id.
  return { url: base + contentsOf(world).issueTicket(file.name, file.content) }
}

import { lastSegment } from '#shared/files/paths.ts'
import { filledText, isRecord } from '#shared/records.ts'

/** The place above the drives of a computer that has them; a folder's name there is its whole path. */
export const drivesPath = '@drives'

export interface DirectoryEntry {
  name: string
  /** A folder. */
  dir: boolean
}

/** A folder as the computer lists it. */
export interface DirectoryListing {
  path: string
  /** The folder itself where nothing lies above it. */
  parent: string
  entries: readonly DirectoryEntry[]
}

export function readDirectoryListing(value: unknown): DirectoryListing | undefined {
  const { path, parent, entries } = isRecord(value) ? value : {}
  const known = filledText(path)
  if (!known || !Array.isArray(entries)) return
  const byName = new Map<string, DirectoryEntry>()
  for (const entry of entries as unknown[]) {
    const name = isRecord(entry) ? filledText(entry.name) : undefined
    if (name) byName.set(name, { name, dir: (entry as DirectoryEntry).dir === true })
  }
  return { path: known, parent: filledText(parent) ?? known, entries: [...byName.values()] }
}

/** The whole path of something in the folder. */
export function entryPath({ path }: Pick<DirectoryListing, 'path'>, name: string) {
  if (path === drivesPath) return name
  // Only where paths begin otherwise does a backslash part them.
  const separator = !path.startsWith('/') && path.includes('\\') ? '\\' : '/'
  return path.endsWith(separator) ? path + name : path + separator + name
}

/** The last part of a path, as it names a folder in a few letters. */
export const pathBaseName = (path: string) => lastSegment(path) || path

import { hasControlCharacter } from '../text/controlCharacters.ts'
import { withoutDirectionMarks } from '../text/directionMarks.ts'

const maxLength = 4096

/** A relative path with "/" between its parts, or nothing when it could lead elsewhere. */
export function normalizeRelativePath(path: unknown): string | undefined {
  if (typeof path !== 'string' || path.length > maxLength || hasControlCharacter(path)) return
  const normalized = path.replaceAll('\\', '/')
  if (/^[a-z]:/i.test(normalized)) return
  const leads = (part: string) => part.trim() !== '' && part !== '.' && part !== '..'
  return normalized.split('/').every(leads) ? normalized : undefined
}

/** The name under which a file of a folder is shown. */
export const fileEntryName = ({ relativePath, filename }: { relativePath?: unknown; filename: string }) =>
  normalizeRelativePath(relativePath)?.split('/').at(-1) ?? filename

/** The last part of a path of any computer that isn't empty. */
export const lastSegment = (path: string) => path.split(/[/\\]/).findLast(Boolean) ?? ''

/** The text from the last "." on, in small letters. */
export function extensionOf(name: string): string {
  const dot = name.lastIndexOf('.')
  return dot < 0 ? '' : name.slice(dot).toLowerCase()
}

/** The name of the folder at the end of a path of any computer; a bare drive has none. */
export function lastFolderName(path: string | undefined): string | undefined {
  const name = lastSegment(path?.trim() ?? '').trim()
  return name && !/^[a-z]:$/i.test(name) ? name : undefined
}

const longestNameBytes = 200

/**
 * A name from outside as a file may bear it on the phone: no folders, no hidden file, not longer than its disk
 * allows. The extension stays.
 */
export function safeFileName(path: string): string {
  const last = path.split(/[/\\]+/).at(-1)!
  // Control characters, and halves of characters that a cut has left.
  const name = withoutDirectionMarks(last)
    .replace(/\p{Cc}|\p{Cs}/gu, '')
    .replace(/^[.\s]+/, '')
  return shortened(name.trimEnd()) || 'download.bin'
}

function shortened(name: string) {
  const bytesOf = (text: string) => new TextEncoder().encode(text).length
  if (bytesOf(name) <= longestNameBytes) return name
  const ending = /\.[^.]{1,16}$/.exec(name)?.[0] ?? ''
  const stem = [...name.slice(0, name.length - ending.length)]
  while (bytesOf(stem.join('')) + bytesOf(ending) > longestNameBytes) stem.pop()
  return stem.join('').trimEnd() + ending
}

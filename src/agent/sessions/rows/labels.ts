/*
 * Turns paths and times into the short texts of the rows. The home folder is cut from paths of
 * Windows, macOS and Linux alike by one pattern, whichever system the page runs on. projectGroups
 * builds its keys on the same trimming of slashes.
 */
import { needsYear } from '#shared/text/changeTimes.ts'
import { twoDigits } from '#shared/text/clockText.ts'
import type { SessionListRow } from './sessionListRow.ts'

/** The user's own folder on a computer of any kind. */
const home =
  /^(?:[a-z]:[\\/]+users[\\/]+[^\\/]+|[\\/]users[\\/][^\\/]+|[\\/]home[\\/][^\\/]+|[\\/]root)(?=[\\/]|$)/i

/**
 * "/" comes out empty, so callers have to fall back on the path they had.
 */
export function withoutEndingSlashes(path: string): string {
  let end = path.length
  while (end > 0 && '\\/'.includes(path[end - 1]!)) end--
  return path.slice(0, end)
}

/** "/Users/ann/code/app" is "code/app" to Ann. */
export function homeRelativeLabel(path: string): string {
  const bare = withoutEndingSlashes(path) || path
  const found = home.exec(bare)
  return found ? bare.slice(found[0].length).replace(/^[\\/]+/, '') || '~' : bare
}

export function sessionFolderLabel({ cwd, cwdLabel, folders }: SessionListRow): string {
  // The computer's own name wins, even over several project folders.
  if (cwdLabel) return cwdLabel
  return folders.length > 0 ? folders.map(homeRelativeLabel).join(' · ') : homeRelativeLabel(cwd)
}

/** "09:05" today, "12/19" on any other day, "2025/03/05" long ago; nothing where the time isn't known. */
export function sessionTimeLabel(ms: number, now: number): string {
  // readSessionRow gives 0 for a time that is missing or out of range.
  if (!ms) return ''
  const date = new Date(ms)
  const [first, second, mark] =
    date.toDateString() === new Date(now).toDateString()
      ? [date.getHours(), date.getMinutes(), ':']
      : [date.getMonth() + 1, date.getDate(), '/']
  const year = needsYear(ms, now) ? `${date.getFullYear()}/` : ''
  return `${year}${twoDigits(first)}${mark}${twoDigits(second)}`
}

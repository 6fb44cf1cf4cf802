import type { LibraryItem } from '#platform/plugins/mediaLibrary.ts'
import type { MediaLibrarySession } from '../library/MediaLibrarySession.ts'

/** A picked item with the listing that serves it. */
export interface ListedItem {
  item: LibraryItem
  session: MediaLibrarySession
}

/** What is looked at in full: a listing, or what was picked when that began. */
export type PreviewTarget =
  | { mode: 'album'; index: number; session: MediaLibrarySession }
  | { mode: 'selected'; index: number; list: readonly ListedItem[] }

export const previewCount = (target: PreviewTarget) =>
  target.mode === 'album' ? target.session.total : target.list.length

export function previewItem(target: PreviewTarget, index = target.index): ListedItem | undefined {
  if (target.mode === 'selected') return target.list[index]
  const item = target.session.itemAt(index)
  return item && { item, session: target.session }
}

/** The listings that have to stay open for it. */
export const previewSessions = (target: PreviewTarget | undefined) =>
  target?.mode === 'album' ? [target.session] : (target?.list.map(({ session }) => session) ?? [])

/** The same item in the listing that takes the place of the shown one, as far as it has arrived there. */
export function followSession(
  target: PreviewTarget | undefined,
  before: MediaLibrarySession | undefined,
  now: MediaLibrarySession,
): PreviewTarget | undefined {
  if (target?.mode !== 'album' || target.session !== before) return target
  const shown = previewItem(target)
  const index = shown ? now.indexOf(shown.item.id) : -1
  return index < 0 ? target : { ...target, index, session: now }
}

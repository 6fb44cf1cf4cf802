/*
 * Turns what the system says about access to the album into what the picker shows, and asks for
 * access only while that question is still open. The view depends on the level of access, on
 * whether videos are readable and on the kinds wanted.
 */
import type { LibraryAccess, MediaKinds, MediaLibraryPlugin } from '#platform/plugins/mediaLibrary.ts'

/** What the picker shows for what it may see. */
type AccessView =
  | { view: 'grid'; limited: boolean; videoMissing: boolean; canAsk: boolean }
  | { view: 'ask' | 'settings'; videoOnly: boolean }

export function accessView({ access, canAsk, video }: LibraryAccess, kinds: MediaKinds): AccessView {
  const refused = (videoOnly: boolean): AccessView => ({ view: canAsk ? 'ask' : 'settings', videoOnly })
  if (access === 'full' || access === 'limited') {
    // Full access without videos leaves a picker of videos alone nothing to show: with `canAsk` it
    // gives 'ask', otherwise 'settings'.
    if (kinds === 'video' && !video) return refused(true)
    return { view: 'grid', limited: access === 'limited', videoMissing: kinds !== 'image' && !video, canAsk }
  }
  return access === 'prompt' ? { view: 'ask', videoOnly: false } : refused(false)
}

/** Lets the system ask when it never has. */
export async function readAccessOrAsk(
  plugin: Pick<MediaLibraryPlugin, 'getAccess' | 'requestAccess'>,
  kinds: MediaKinds,
  onPrompt: () => void,
): Promise<LibraryAccess> {
  const access = await plugin.getAccess()
  if (access.access !== 'prompt') return access
  // Called before the request, so the caller knows of it while the answer is pending.
  onPrompt()
  return plugin.requestAccess({ video: kinds !== 'image' })
}

export const sameAccess = (a: LibraryAccess | undefined, b: LibraryAccess | undefined) =>
  a?.access === b?.access && a?.canAsk === b?.canAsk && a?.video === b?.video

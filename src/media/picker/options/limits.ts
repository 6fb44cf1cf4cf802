/*
 * Decides whether an item may join the selection, and with which reason it may not. An item is
 * first judged by itself, then against the counts of what is already picked; the selection is only
 * read here, never changed. Reasons whose code starts with 'video_' concern a single video, while
 * the others bar its whole kind and dim the cells. The cap and the suffix for the count follow
 * from the same options.
 */
import type { LibraryItem, MediaKind } from '#platform/plugins/mediaLibrary.ts'
import type { PickerOptions } from './pickerOptions.ts'

/** Why something can't be picked. */
export type LimitReason =
  | { code: 'kind_not_allowed'; kind: MediaKind }
  | { code: 'full_image' | 'full_video' | 'full_other'; max: number }
  | { code: 'exclusive_has_images' | 'exclusive_one_video' }
  | { code: 'video_too_big'; size: number; max: number }
  | { code: 'video_too_long'; ms: number; max: number }
  | { code: 'video_container'; ext: string }

/** What was picked, in its order. */
export interface SelectionState {
  /**
   * Holds the same ids as `meta`, each once; counts are taken from `meta`, places from here.
   */
  order: readonly string[]
  meta: ReadonlyMap<string, LibraryItem>
}

const extensions: Readonly<Record<string, string>> = {
  'video/mp4': '.mp4',
  'video/quicktime': '.mov',
  'video/mov': '.mov',
  'video/3gpp': '.3gp',
  'video/3gpp2': '.3g2',
  'video/webm': '.webm',
  'video/x-matroska': '.mkv',
  'video/avi': '.avi',
  'video/x-msvideo': '.avi',
  'video/x-flv': '.flv',
  'video/mpeg': '.mpeg',
  'video/mpg': '.mpg',
  'video/x-ms-wmv': '.wmv',
  'video/wmv': '.wmv',
  'video/x-m4v': '.m4v',
}

/** Whether an item could be picked if nothing else was. */
export function checkPickLimits(
  { kind, size, durationMs, mime }: LibraryItem,
  { kinds, videoLimit }: PickerOptions,
): LimitReason | undefined {
  if (kinds !== 'mixed' && kinds !== kind) return { code: 'kind_not_allowed', kind }
  if (kind !== 'video' || !videoLimit) return undefined
  const { maxBytes, maxMs, containers = [] } = videoLimit
  // A missing or zero size passes, as does one of exactly the limit. The length below is treated
  // alike.
  if (maxBytes && size && size > maxBytes) return { code: 'video_too_big', size, max: maxBytes }
  if (maxMs && durationMs && durationMs > maxMs) return { code: 'video_too_long', ms: durationMs, max: maxMs }
  // Types are compared in lower case. One that isn't in the table has no extension and is let
  // through.
  const ext = extensions[mime?.toLowerCase() ?? '']
  return ext && containers.length && !containers.includes(ext) ? { code: 'video_container', ext } : undefined
}

function pickedCounts({ meta }: SelectionState) {
  const videos = [...meta.values()].filter(({ kind }) => kind === 'video').length
  return { videos, images: meta.size - videos }
}

/** Whether an item may join what was picked. How many fit counts before how large a video is. */
export function checkSelectionAdd(
  state: SelectionState,
  item: LibraryItem,
  options: PickerOptions,
): LimitReason | undefined {
  // Picking something twice is no breach, even when the selection is full.
  if (state.meta.has(item.id)) return undefined
  const own = checkPickLimits(item, options)
  // A wrong kind is told at once. Other objections to the item wait in `own` until the counts are
  // checked, so a sixth video of 4 GB is refused for the number, not the size.
  if (own?.code === 'kind_not_allowed') return own
  const { maxImage, maxVideo, maxOther, videoExclusive, existingImages = 0 } = options
  const { videos, images } = pickedCounts(state)
  const isVideo = item.kind === 'video'
  // Bars pictures as well as further videos.
  if (videoExclusive && videos > 0) return { code: 'exclusive_one_video' }
  // Pictures that the caller already holds count here too, so one of them is enough to refuse a
  // video.
  if (videoExclusive && isVideo && images + existingImages > 0) return { code: 'exclusive_has_images' }
  if (!isVideo) return images >= maxImage ? { code: 'full_image', max: maxImage } : own
  // When set, `maxOther` replaces `maxVideo` as the limit for videos.
  if (maxOther !== undefined) return videos >= maxOther ? { code: 'full_other', max: maxOther } : own
  return maxVideo !== undefined && videos >= maxVideo ? { code: 'full_video', max: maxVideo } : own
}

/** Whether the reason bars all items of this kind, so that their cells are dimmed. */
export const isBarring = (reason: LimitReason | undefined) =>
  reason !== undefined && !reason.code.startsWith('video_')

/** The largest number worth saying beside the count of what was picked. */
const largestShownCap = 9

/**
 * With a cap of 5 the button can say (2/5); a cap above 9 is left out. An exclusive video that is
 * picked changes the cap from pictures to videos, 1 if none is given.
 */
export function selectionCap(state: SelectionState, options: PickerOptions): number | undefined {
  const { kinds, maxImage, maxVideo, maxOther, videoExclusive } = options
  const cap = () => {
    if (kinds === 'video') return maxOther ?? maxVideo
    if (videoExclusive && pickedCounts(state).videos > 0) return maxVideo ?? 1
    // Pictures and videos with separate limits have no single number to show.
    return kinds === 'image' || maxOther === undefined ? maxImage : undefined
  }
  const most = cap()
  return most !== undefined && most <= largestShownCap ? most : undefined
}

export const countSuffix = (n: number, cap?: number) => {
  if (n <= 0) return ''
  return cap === undefined ? `(${n})` : `(${n}/${cap})`
}

/*
 * Turns limit codes, read failures and empty listings into translated texts for the user. The
 * functions keep no state: each maps the data it is given to strings, and the one for thumbnails
 * also says whether loading again is worthwhile. Templates are translated before their
 * placeholders are filled, so the key handed to `tr` doesn't vary with the numbers.
 */
import { fillPlaceholders, tr } from '#i18n/locale.ts'
import type { NativePlatform } from '#platform/native.ts'
import type { ItemProbe, MediaKinds } from '#platform/plugins/mediaLibrary.ts'
import { formatMediaDuration } from '#shared/text/playTime.ts'
import { formatMediaBytes } from '#shared/text/sizes.ts'
import { mediaFailureText } from '../../mediaFailures.ts'
import type { LimitReason } from './limits.ts'

/**
 * The caller's `fullHint` counts for pictures only. An empty one falls back to the general text,
 * so a `max` of 9 without a hint gives 最多选 9 张.
 */
export function limitText(reason: LimitReason, fullHint = ''): string {
  switch (reason.code) {
    case 'full_image':
      return fullHint || fillPlaceholders(tr('最多选 {n} 张'), { n: reason.max })
    case 'full_video':
    case 'full_other':
      return fillPlaceholders(tr('视频一次最多 {n} 个'), { n: reason.max })
    case 'exclusive_has_images':
      return tr('已选了图片,视频要单独发一条动态')
    case 'exclusive_one_video':
      return tr('一条动态只能发一段视频')
    case 'kind_not_allowed':
      return reason.kind === 'video' ? tr('这里只能选图片') : tr('这里只能选视频')
    case 'video_too_big': {
      const [size, max] = [reason.size, reason.max].map(formatMediaBytes)
      return fillPlaceholders(tr('这个视频有 {size},单个最多 {max}'), { size, max })
    }
    case 'video_too_long': {
      const [len, max] = [reason.ms, reason.max].map(formatMediaDuration)
      return fillPlaceholders(tr('这个视频有 {len},最长 {max}'), { len, max })
    }
    case 'video_container':
      return fillPlaceholders(tr('这个视频格式({ext})AI 看不了'), { ext: reason.ext })
  }
}

const unreadableText = (platform: NativePlatform = 'android') =>
  platform === 'ios'
    ? tr('这张读不出来:可能只存在 iCloud 里(缩略图还没下到手机上),或者文件已经损坏')
    : tr('这张读不出来:可能只存在云端(欢太云 / 小米云),或者文件已经损坏')

/** What to say of a thumbnail that failed, and whether to load it again. */
export function thumbFailureText(
  probe: Omit<ItemProbe, 'id'> | undefined,
  platform: NativePlatform,
  retried: boolean,
): { text: string; retry: boolean } {
  const unreadable = unreadableText(platform)
  if (!probe) return { text: unreadable, retry: false }
  const { ok, reason = 'decode_failed', detail = '', lastError } = probe
  // The probe could read the photo although its thumbnail failed, so one more load is worth it.
  // Once `retried` is set the next branch answers with `retry: false`, which keeps a failing
  // thumbnail from loading forever.
  if (ok && !retried) return { text: tr('这张刚才没读出来,正在重试…'), retry: true }
  if (ok) {
    const text = fillPlaceholders(tr('这张的缩略图出不来({why}),可以直接选中发送试试'), {
      why: lastError || unreadable,
    })
    return { text, retry: false }
  }
  // With `permission_revoked` the photo isn't called missing; it goes on to `mediaFailureText`
  // below.
  if (reason === 'gone' && detail !== 'permission_revoked')
    return { text: tr('这张已经不在相册里了'), retry: false }
  // These three details skip `mediaFailureText` and get the general text. A `decode_failed`
  // without detail doesn't count as damaged, so it is looked up first.
  const isDamaged = reason === 'decode_failed' && ['decode_error', 'unreadable', 'io_error'].includes(detail)
  return { text: (!isDamaged && mediaFailureText(reason, 1, detail)) || unreadable, retry: false }
}

/** What stands on a cell whose picture could not be made ready. */
export function failureBadge(reason: string): { title: string; action?: string } {
  // The only badge without an action: tapping again can't bring back a photo that has left the
  // album.
  if (reason === 'gone') return { title: tr('已不在相册') }
  const action = tr('点按重试')
  if (reason === 'cloud_failed' || reason === 'cloud_no_space') return { title: tr('下载失败'), action }
  return { title: reason === 'not_ready' ? tr('还没保存好') : tr('读不出'), action }
}

export const libraryErrorText = (message: string) => tr('相册打不开:') + message

const emptyTitles = { image: '没找到照片', video: '没找到视频', mixed: '没找到照片和视频' }

export const emptyLibraryTexts = (kinds: MediaKinds) => ({
  title: tr(emptyTitles[kinds]),
  body: tr('私密相册、只存在云端的照片不会出现在这里;如果相册里明明有,去设置看看是不是只允许了部分照片。'),
})

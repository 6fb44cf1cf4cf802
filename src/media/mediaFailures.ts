import { fillPlaceholders, tr } from '#i18n/locale.ts'

const stillWritten = '有图片还没保存好(可能是刚拍的),稍后再选一次'
const emptyFile = '有 {n} 张是空文件(0 字节),换一张试试'

/** Why a photo or video of this phone could not be read. */
const byReason: Readonly<Record<string, string>> = {
  cancelled: '',
  cloud_failed:
    '这张在 iCloud 里没下载下来(网络不通,或者手机存储空间不足),点一下重试;也可以先在「照片」里打开它一次',
  cloud_no_space: '手机存储空间不足,这张没能从 iCloud 下载下来;清理后点一下重试',
  gone: '有 {n} 张照片已经不在相册里了',
  decode_failed: '有 {n} 张图读不出来(文件可能损坏),换一张试试',
  no_space: '手机存储空间不足,清理后再试',
  not_ready: stillWritten,
  read_failed: '有 {n} 张没读出来,换一张试试',
}

const byDetail: Readonly<Record<string, string>> = {
  'gone permission_revoked': '相册权限被收回了,去设置里重新允许后再试',
  'decode_failed not_ready': stillWritten,
  'decode_failed too_large': '有 {n} 张图太大,手机内存不够打开它,换一张试试',
  'decode_failed unsupported_format': '有 {n} 张图的格式这台手机解不开(例如老系统上的 HEIC),换一张试试',
  'decode_failed empty': emptyFile,
  'read_failed empty': emptyFile,
  'read_failed incomplete': '有 {n} 张图只写了一半、相册那边也不会再写了:换一张,或重新选一次',
  'read_failed interrupted': '读取被系统打断了(可能是切到了后台),再试一次',
}

const oneIncomplete = '这张图只写了一半、相册那边也不会再写了:换一张,或重新选一次'

/** What a detail says beyond its reason; most say nothing to people. */
function mediaDetailText(reason: string, detail: string | undefined, n: number): string | undefined {
  if (reason === 'read_failed' && detail === 'incomplete' && n === 1) return tr(oneIncomplete)
  const text = byDetail[`${reason} ${detail}`]
  return text && fillPlaceholders(tr(text), { n })
}

/** Empty when the user cancelled it, undefined for a reason that isn't known. */
export function mediaFailureText(reason: string, count = 1, detail?: string): string | undefined {
  const n = Math.max(1, count)
  const text = byReason[reason]
  return mediaDetailText(reason, detail, n) ?? (text && fillPlaceholders(tr(text), { n }))
}

/** How often reading a batch failed for one reason. */
export interface MediaFailure {
  reason: string
  /** Only one that has words of its own. */
  detail?: string
  count: number
}

export function addMediaFailure(
  list: readonly MediaFailure[],
  reason: string,
  detail?: string,
): MediaFailure[] {
  const known = mediaDetailText(reason, detail, 1) === undefined ? undefined : detail
  const same = list.findIndex((failure) => failure.reason === reason && failure.detail === known)
  if (same < 0) return [...list, { reason, count: 1, ...(known && { detail: known }) }]
  return list.map((failure, at) => (at === same ? { ...failure, count: failure.count + 1 } : failure))
}

/** All of them in one line. */
export function mediaFailureSummary(list: readonly MediaFailure[]) {
  const texts = list
    .filter(({ count }) => count > 0)
    .map(({ reason, count, detail }) => mediaFailureText(reason, count, detail))
  return [...new Set(texts.filter(Boolean))].join(';')
}

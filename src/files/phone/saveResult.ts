/*
 * Decides where a file is saved and words the outcome, without touching the phone itself. The
 * place is chosen before the save from the platform, its abilities and the type of the file.
 * Afterwards iosPlace and androidPlace name the spot as the user knows it, and saveResultText
 * builds the sentence from the finished result.
 */
import type { NativePlatform } from '#platform/native.ts'
import { belongsInAlbum, savedExtension } from '#shared/files/mediaTypes.ts'
import type { Translate } from '#shared/text/translate.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'

export type SavePlace = 'album' | 'downloads' | 'installer' | 'browser' | 'sheet'

export interface SaveResult {
  where: SavePlace
  /** As it was stored. */
  name: string
  uri?: string
  /** The place as the user knows it. */
  shownPath?: string
  mediaType?: string
  /** The copy in the cache, while there is one. */
  cachePath?: string
  ios?: true
  /** Why the share sheet opened in place of a save. */
  note?: 'ios-old' | 'ios-files-off' | 'old-android' | 'installer-failed'
  /** The user closed that sheet without doing anything. */
  dismissed?: true
}

export interface SavingPhone {
  platform: NativePlatform | 'web'
  /** Android's API level. */
  sdk?: number
  /** What the saver on iOS can do; an old one can't say. */
  ios?: { files: boolean }
}

const firstSdkThatSaves = 29

export function saveDestinationFor({
  name,
  mediaType,
  platform,
  sdk = 0,
  ios,
}: SavingPhone & { name: string; mediaType?: string | undefined }): SavePlace {
  if (platform === 'web') return 'browser'
  const place = belongsInAlbum(name, mediaType, platform) ? 'album' : 'downloads'
  // Without `ios` nothing is saved directly. When only `files` is false, a photo still goes to the
  // album and a PDF to the sheet.
  if (platform === 'ios') return ios && (place === 'album' || ios.files) ? place : 'sheet'
  // Asked before the level, so an .apk goes to the installer even at level 28 or at an unknown
  // one, which counts as 0.
  if (savedExtension(name) === '.apk') return 'installer'
  return sdk < firstSdkThatSaves ? 'sheet' : place
}

export function saveResultText(
  { where, note, dismissed, ios, shownPath }: SaveResult,
  tr: Translate,
): string {
  if (where === 'album') return ios ? tr('已保存到「照片」') : tr('已保存到相册')
  if (where === 'downloads' && !ios) return `${tr('已保存到')} ${shownPath || `${tr('下载')}/Pemberlo`}`
  if (where === 'downloads') {
    // iosPlace puts this same text into shownPath, so the comparison holds only if both got the
    // same translation. Whatever else stands there, or nothing, counts as an iPhone.
    return shownPath === tr(filesPlaces.iPad)
      ? tr('已保存到「文件」› 我的 iPad › Pemberlo')
      : tr('已保存到「文件」› 我的 iPhone › Pemberlo')
  }
  if (where === 'installer') return tr('已打开安装器')
  if (where === 'browser') return tr('已交给浏览器下载')
  // Only the sheet is left from here on. This note comes before the plain `dismissed`, so that its
  // sentence can tell of both the installer and the closed sheet.
  if (note === 'installer-failed') {
    return dismissed
      ? tr('没能打开安装器，改用的系统分享面板也已取消，文件没有保存')
      : tr('没能打开安装器，已改用系统分享面板')
  }
  if (dismissed) return tr('已取消，文件没有保存')
  if (note === 'ios-old') {
    return tr('这个版本的 App 还不能直接保存，已打开系统分享面板（更新 App 后可直接存进「照片」和「文件」）')
  }
  return note === 'ios-files-off'
    ? tr('这个版本的 App 还不能把这类文件存进「文件」，已打开系统分享面板')
    : tr('这台设备还不支持直接保存，已打开系统分享面板')
}

const filesPlaces = {
  iPad: '「文件」› 我的 iPad › Pemberlo',
  iPhone: '「文件」› 我的 iPhone › Pemberlo',
}

export function iosPlace(where: SavePlace, device: string | undefined, tr: Translate) {
  return where === 'album' ? tr('「照片」') : tr(device === 'iPad' ? filesPlaces.iPad : filesPlaces.iPhone)
}

export function androidPlace(where: SavePlace, relativePath: string | undefined, tr: Translate) {
  if (where === 'album') return `${tr('相册')}/Pemberlo`
  // Cuts off the leading folder because its translated name is put in front below.
  const below = withoutEnding(relativePath?.replace(/^download\//i, '') ?? '', '/')
  return `${tr('下载')}/${below || 'Pemberlo'}`
}

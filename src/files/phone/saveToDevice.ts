/*
 * Saves a file on the phone or hands it to the browser, and tells the user how it went.
 * saveToDevice asks what the phone can do, picks the place, brings the file into the cache and
 * lets `place` save, install or share it from there. A failed installer, or a phone that can't
 * save the file directly, ends at the share sheet with a note that says why. What the phone can do
 * is kept in mediaSaverInfo for later saves.
 */
import { tr } from '#i18n/locale.ts'
import { isAndroid, isIos, nativePlatform } from '#platform/native.ts'
import { type MediaSaverPlugin, mediaSaverPlugin } from '#platform/plugins/mediaSaver.ts'
import { errorMessage } from '#relay/errors.ts'
import { stopIfAborted } from '#shared/aborted.ts'
import { mimeForSave } from '#shared/files/mediaTypes.ts'
import { safeFileName } from '#shared/files/paths.ts'
import { isShareCancelled } from '#ui/texts/share.ts'
import { installApk, pathOfUri } from './apk.ts'
import { cacheFileUri } from './cacheFiles.ts'
import { type FileSource, stageToCache } from './fileSource.ts'
import { photoSaveError } from './photoSaveError.ts'
import {
  androidPlace,
  iosPlace,
  type SavePlace,
  type SaveResult,
  type SavingPhone,
  saveDestinationFor,
  saveResultText,
} from './saveResult.ts'
import { showSaveToast, showSaveToastText } from './saveToast.ts'
import { browserDownload, shareFile } from './shareFile.ts'
import { openFileSheet } from './shareSheet.ts'
import { removeStagingDir, stagingDirOf } from './staging.ts'

export interface SaveOptions {
  name: string
  mediaType?: string
  shouldAbort?: () => boolean
  /** Leaves the copy in the cache where it is, because it serves for more than this save. */
  keepCopy?: boolean
  /** Tells the user where the file went; on unless told otherwise. */
  toast?: boolean
}

/** Puts a file where its user expects it: among the photos, in the downloads, in the installer. */
export async function saveToDevice(source: FileSource, options: SaveOptions): Promise<SaveResult> {
  const { name, mediaType, shouldAbort, keepCopy = false, toast = true } = options
  const phone = await savingPhone()
  const where = saveDestinationFor({ name, mediaType, ...phone })
  stopIfAborted(shouldAbort)
  if (where === 'browser') {
    await browserDownload(source, name, mediaType, shouldAbort)
    return { where, name }
  }
  const path = await stageToCache(source, name, shouldAbort)
  // A source that was in the cache already comes back with its own path, so only a copy in a
  // staging folder may be deleted, and not even that one with keepCopy.
  const isPassing = !keepCopy && stagingDirOf(path) !== undefined
  try {
    stopIfAborted(shouldAbort)
    const uri = await cacheFileUri(path)
    stopIfAborted(shouldAbort)
    let result = await place({ path, uri, where, phone, options: { ...options, toast } })
    // cachePath goes together with the copy, or the result would name a file that is gone. After a
    // download the copy stays, because the toast's share button reads it.
    if (where === 'album' && isPassing) {
      await removeStagingDir(path)
      const { cachePath, ...rest } = result
      result = rest
    }
    if (toast) showResult(result)
    return result
  } catch (error) {
    // A failure or a stop removes the passing copy. A dismissed sheet doesn't come this way: it is
    // a result, not an error.
    if (isPassing) await removeStagingDir(path)
    throw error
  }
}

let mediaSaverInfo: Promise<SavingPhone> | undefined

/** What the shell can do; it is asked until it has said so or has shown that it can't. */
function savingPhone(): Promise<SavingPhone> {
  if (!nativePlatform) return Promise.resolve({ platform: 'web' })
  const platform = nativePlatform
  // The promise is stored before it settles, so saves that begin together share one question.
  mediaSaverInfo ??= readInfo(mediaSaverPlugin()).then(
    (known) => ({ platform, ...known }),
    (error: { code?: unknown }) => {
      // UNIMPLEMENTED is remembered, as the shell won't gain the method while it runs. After
      // another error the next save asks again, and this one goes on knowing the platform alone.
      if (error.code !== 'UNIMPLEMENTED') mediaSaverInfo = undefined
      return { platform }
    },
  )
  return mediaSaverInfo
}

async function readInfo(saver: MediaSaverPlugin | undefined): Promise<Omit<SavingPhone, 'platform'>> {
  const { sdk, platform, files } = (await saver?.info()) ?? {}
  // An iOS saver that says nothing about `files` gets false: photos can be saved, a PDF goes to
  // the sheet. With no plug-in at all the answer is empty and both go to the sheet.
  if (isIos) return platform === 'ios' ? { ios: { files: files === true } } : {}
  return typeof sdk === 'number' && sdk > 0 ? { sdk } : {}
}

interface Placing {
  path: string
  uri: string
  where: SavePlace
  phone: SavingPhone
  options: SaveOptions
}

async function place(placing: Placing): Promise<SaveResult> {
  const { path, uri, where, phone, options } = placing
  if (where === 'album' || where === 'downloads') return saveInto(where, placing)
  const found = { name: options.name, cachePath: path }
  // Picked in advance for the case that the sheet opens. On Android that means a level too low or
  // unknown, unless the installer fails; on iOS a saver that is known and still got here lacks
  // only `files`.
  let note: SaveResult['note'] = isAndroid ? 'old-android' : phone.ios ? 'ios-files-off' : 'ios-old'
  if (where === 'installer') {
    try {
      await installApk(uri)
      return { where, ...found }
    } catch {
      // No error goes up: the same copy is offered in the sheet below.
      note = 'installer-failed'
    }
  }
  try {
    await openFileSheet(tr('保存文件'), async () => path, options.shouldAbort)
  } catch (error) {
    // Closing the sheet is the user's choice and gives a result. Other errors go up to
    // saveToDevice, which then clears the passing copy.
    if (!isShareCancelled(error)) throw error
    return { where: 'sheet', ...found, note, dismissed: true }
  }
  return { where: 'sheet', ...found, note }
}

async function saveInto(where: 'album' | 'downloads', { path, uri, options }: Placing): Promise<SaveResult> {
  const fileName = safeFileName(options.name)
  const mediaType = mimeForSave(options.name, options.mediaType)
  // Album and downloads are chosen only after the saver has answered savingPhone, so the plug-in
  // exists here.
  const saver = mediaSaverPlugin()!
  const file = { path: pathOfUri(uri), fileName, mediaType, collection: where }
  const saved = await saver.saveFromCache(file).catch((error: unknown) => {
    // With toasts off photoSaveError shows none, and its words travel in the error alone.
    // Android's error goes up as it came.
    throw isIos ? photoSaveError(error, fileName, options.toast !== false) : error
  })
  return {
    where,
    name: saved.displayName || fileName,
    ...(saved.uri && { uri: saved.uri }),
    shownPath: isIos ? iosPlace(where, saved.device, tr) : androidPlace(where, saved.relativePath, tr),
    mediaType: saved.mediaType || mediaType,
    cachePath: path,
    ...(isIos && { ios: true }),
  }
}

function showResult(result: SaveResult) {
  const { where, name, cachePath: path, mediaType } = result
  if (where === 'installer' || where === 'browser') return
  const open = { label: tr('打开'), run: () => openSavedFile(result) }
  const share = path && {
    label: tr('分享'),
    // The toast ignores what `run` gives back, so a failed share has to be caught and told here.
    run: () =>
      shareFile({ kind: 'cache', path }, { name, ...(mediaType && { mediaType }) }).catch((error: unknown) =>
        showSaveToastText(tr('分享失败：') + errorMessage(error)),
      ),
  }
  showSaveToast(
    saveResultText(result, tr),
    name,
    where === 'downloads' ? [open, ...(share ? [share] : [])] : [],
  )
}

/** Opens what was saved in the phone's own viewer; tells the user when that can't be. */
async function openSavedFile({ uri, mediaType, ios }: SaveResult): Promise<boolean> {
  if (!uri) return false
  try {
    const reply = await mediaSaverPlugin()?.open({ uri, mediaType: mediaType || 'application/octet-stream' })
    if (reply?.opened) return true
    showSaveToastText(
      ios
        ? tr('这个文件没法在 App 里预览，可以点「分享」发给别的应用')
        : tr('手机上没有能打开这个文件的应用，可以点「分享」发给别的应用'),
    )
  } catch (error) {
    showSaveToastText(`${tr('打开失败')}: ${errorMessage(error)}`)
  }
  return false
}

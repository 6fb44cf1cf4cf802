/*
 * Saves and shares files small enough to be held as base64 in memory, and reads pictures on screen
 * into that form. In the app the data is staged in the cache and handed to the share sheet, or
 * given straight to the Android media saver; a browser gets a Blob to share or download.
 */
import { tr } from '#i18n/locale.ts'
import { downloadBlob } from '#platform/browserFiles.ts'
import { isAndroid, isNativeApp } from '#platform/native.ts'
import { mediaSaverPlugin } from '#platform/plugins/mediaSaver.ts'
import { errorMessage } from '#relay/errors.ts'
import { base64ToBytes, blobToBase64 } from '#shared/text/base64.ts'
import { shareOrDownload } from './shareFile.ts'
import { openFileSheet, openSaveSheet } from './shareSheet.ts'
import { openCacheStaging } from './staging.ts'

/**
 * The first word found in the type gives the ending: image/webp becomes webp, while image/jpeg
 * matches none and falls back to jpg.
 */
function defaultImageName(mediaType: string) {
  const extension = ['png', 'gif', 'webp', 'bmp'].find((word) => mediaType.includes(word)) ?? 'jpg'
  return `Pemberlo-${Date.now()}.${extension}`
}

const blobOf = (base64: string, type: string) => new Blob([base64ToBytes(base64)], { type })

async function stage(base64: string, name: string) {
  const staging = openCacheStaging(name)
  await staging.append(base64)
  return (await staging.finish()).path
}

export async function saveImageToAlbum(base64: string, mediaType: string) {
  const fileName = defaultImageName(mediaType)
  if (!isNativeApp) return downloadBlob(blobOf(base64, mediaType), fileName)
  const saver = isAndroid && mediaSaverPlugin()
  // Also the way when Android has no such plugin.
  if (!saver) return shareImage(base64, mediaType, fileName)
  try {
    await saver.save({ base64, mediaType, fileName })
  } catch (error) {
    // An error that names Android 10 leads to the share sheet; other failures go to the caller.
    if (!/android 10/i.test(errorMessage(error))) throw error
    await shareImage(base64, mediaType, fileName)
  }
}

export async function shareImage(base64: string, mediaType: string, name = defaultImageName(mediaType)) {
  if (isNativeApp) await openFileSheet(tr('分享图片'), () => stage(base64, name))
  else await shareOrDownload(blobOf(base64, mediaType), name, mediaType)
}

export async function saveFileFromBase64(
  base64: string,
  fileName: string,
  mime = 'application/octet-stream',
) {
  // Staging is passed as a function, so nothing is written while another sheet is still open. The
  // mime type counts in a browser alone.
  if (isNativeApp) await openSaveSheet(() => stage(base64, fileName))
  else downloadBlob(blobOf(base64, mime), fileName)
}

/** The bytes of a picture on screen, from its address or from a data URL. */
export async function readImageSource(source: string, defaultMediaType = 'image/png') {
  // Takes plain base64 data URLs apart without a request. One with further parameters, or with no
  // data, doesn't match and goes through fetch.
  const [, mediaType, data] = /^data:([^;,]+);base64,(.+)$/s.exec(source) ?? []
  if (mediaType && data) return { mediaType, base64: data }
  const reply = await fetch(source)
  if (!reply.ok) throw new Error(`${tr('读取图片失败')}（HTTP ${reply.status}）`)
  const blob = await reply.blob()
  const base64 = await blobToBase64(blob).catch(() => {
    throw new Error(tr('读取图片失败'))
  })
  if (!base64) throw new Error(tr('图片数据为空'))
  return { mediaType: blob.type || defaultMediaType, base64 }
}

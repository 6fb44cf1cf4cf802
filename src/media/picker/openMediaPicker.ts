/*
 * Opens the picker that fits the platform and always answers with a result, cancelled when a
 * picker is already open or the phone's one fails. Loose options are made whole first, because
 * even a cancelled result is built from them. On a phone the screen is loaded on demand and gets
 * the platform, the addresses and the export hub through `phone`, which a caller can also pass in.
 * In a browser the file chooser takes over, except for standard video quality.
 */
import { tr } from '#i18n/locale.ts'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { nativePlatform } from '#platform/native.ts'
import { mediaLibraryPlugin } from '#platform/plugins/mediaLibrary.ts'
import { errorMessage } from '#relay/errors.ts'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { exportHubFor } from './library/MediaExportHub.ts'
import { isLocalMediaUrl, mediaItemUrl } from './library/mediaUrls.ts'
import { openFileInputPicker } from './openFileInputPicker.ts'
import {
  adjustOptionsForPlatform,
  type LoosePickerOptions,
  normalizePickerOptions,
  type PickerOptions,
} from './options/pickerOptions.ts'
import { libraryErrorText } from './options/texts.ts'
import { cancelledResult, type PickerResult } from './PickerResult.ts'
import type { PickerDeps } from './screen/pickerDeps.ts'

/** A notice that nobody reads goes by itself. */
const noticeMs = 60_000

/** There is only ever one picker. */
let isOpen = false

/**
 * Lets the user pick photos or videos: in the app's own picker on a phone, with the chooser of files in a browser. The
 * caller releases every item that it gets.
 */
export async function openMediaPicker(
  wanted: LoosePickerOptions,
  phone: PickerDeps | undefined = thisPhone(),
): Promise<PickerResult> {
  const options = normalizePickerOptions(wanted)
  if (isOpen) return cancelledResult(options)
  if (!phone) return pickInBrowser(options)
  // Set before the first `await`, so a second call during the import is already turned away.
  isOpen = true
  const openedAt = performance.now()
  try {
    const { showPicker } = await import('./screen/showPicker.tsx')
    // Without `await` here, `finally` would clear `isOpen` while the picker still shows, and a
    // rejection would miss the `catch`.
    return await showPicker(adjustOptionsForPlatform(options, phone.platform), phone, openedAt)
  } catch (error) {
    showToast(libraryErrorText(errorMessage(error)))
    return cancelledResult(options)
  } finally {
    isOpen = false
  }
}

function thisPhone(): PickerDeps | undefined {
  const plugin = mediaLibraryPlugin()
  if (!plugin || !nativePlatform) return undefined
  return {
    plugin,
    platform: nativePlatform,
    urlFor: mediaItemUrl,
    allowBase: isLocalMediaUrl,
    // The platform reports both directions; only coming back to the front is passed on.
    onResume: (listener) => onAppActiveChange((active) => active && listener()),
    hub: exportHubFor(plugin),
  }
}

async function pickInBrowser(options: PickerOptions): Promise<PickerResult> {
  if (options.videoQuality !== 'standard') return openFileInputPicker(options)
  await confirmDialog({
    message: tr('此浏览器不支持标准视频编码，请选择原始文件'),
    hideCancel: true,
    until: AbortSignal.timeout(noticeMs),
  })
  // Even a confirmed notice ends as cancelled, since no file was chosen.
  return { items: [], original: true, videoQuality: 'standard', cancelled: true }
}

import { tr } from '#i18n/locale.ts'
import { isIos } from '#platform/native.ts'
import { mediaSaverPlugin } from '#platform/plugins/mediaSaver.ts'
import { stopIfAborted } from '#shared/aborted.ts'
import { filePreviewDecision, type PreviewKind } from '#shared/files/filePreview.ts'
import { mimeForSave } from '#shared/files/mediaTypes.ts'
import { lastSegment } from '#shared/files/paths.ts'
import { cacheFileUri } from './cacheFiles.ts'
import { saveCachedDownload } from './saveCachedDownload.ts'
import { showSaveToastText } from './saveToast.ts'

const shownBySystem: readonly PreviewKind[] = ['sheet', 'word', 'pdf']

/** Documents that are too large for the app's own preview; an iPhone has another one for them. */
export function needsSystemPreview(name: string, size: number) {
  const decision = filePreviewDecision(name, size)
  return (
    isIos &&
    decision.action === 'open-with' &&
    decision.why === 'too-big' &&
    shownBySystem.includes(decision.kind)
  )
}

/** Shows a file of the cache there; what the phone can't show can be handed to another app. */
export async function showInSystemPreview(path: string, shouldAbort?: () => boolean) {
  const uri = await cacheFileUri(path)
  stopIfAborted(shouldAbort)
  const mediaType = mimeForSave(lastSegment(path))
  const reply = await mediaSaverPlugin()
    ?.open({ uri, mediaType })
    .catch(() => undefined)
  if (reply?.opened) return
  showSaveToastText(tr('这个文件没法在 App 里预览，可以点「分享」发给别的应用'))
  await saveCachedDownload(path, mediaType, shouldAbort)
}

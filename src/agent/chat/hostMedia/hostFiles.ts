import { fetchFileFromHost } from '#files/computer/hostFiles.ts'
import { readHostFileBlob } from '#files/computer/readHostFileBlob.ts'
import { isToastedSaveError } from '#files/phone/photoSaveError.ts'
import { saveToDevice } from '#files/phone/saveToDevice.ts'
import { shareFile } from '#files/phone/shareFile.ts'
import { tr } from '#i18n/locale.ts'
import type { HostFiles } from '#markdown/HostDocumentContext.ts'
import { systemClock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isAbortError } from '#shared/aborted.ts'
import { lastSegment } from '#shared/files/paths.ts'
import { resolveHostPath } from '#shared/files/resolveHostPath.ts'
import { isNumberBetween, isRecord } from '#shared/records.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { type Downloaded, RecentDownloads } from './RecentDownloads.ts'

const noteMs = 2600

/** The files of a conversation's computer, for what its messages show of them. */
export function hostFiles(ctl: MultiNodeController, chat: ConversationCoordinator, where: string): HostFiles {
  const { binding, notices } = chat
  const { host } = binding
  const resolved = (path: string) => resolveHostPath(path, chat.cwd)
  const recent = new RecentDownloads(() => systemClock.now())

  const stat = async (path: string) => {
    const reply = await binding.hostCommand('fs.stat', { path: resolved(path) }).catch(() => undefined)
    const { size } = isRecord(reply) ? reply : {}
    return isNumberBetween(size, 0, Number.MAX_SAFE_INTEGER) ? { size } : undefined
  }
  const fetched = async (
    path: string,
    onProgress?: (percent: number) => void,
    signal?: AbortSignal,
  ): Promise<Downloaded> => {
    notices.screen(tr('下载中：') + (lastSegment(path) || 'file'), Number.POSITIVE_INFINITY)
    const found = await fetchFileFromHost(ctl, host, resolved(path), {
      shouldAbort: () => signal?.aborted === true,
      onProgress: (done, total) => onProgress?.(total ? Math.min(99, Math.round((done / total) * 100)) : 0),
    })
    notices.screen(undefined)
    recent.keep(resolved(path), found)
    return found
  }
  const failed = (what: string, error: unknown) => {
    const isKnown = isAbortError(error) || isToastedSaveError(error)
    notices.screen(isKnown ? undefined : what + errorMessage(error), noteMs)
  }

  return {
    where,
    stat,
    blob: (path, maxBytes, signal) => readHostFileBlob(ctl, host, resolved(path), { maxBytes, signal }),
    async save(path, onProgress, signal) {
      const found = await fetched(path, onProgress, signal).catch((error) => failed(tr('下载失败：'), error))
      if (!found) return
      const { file, ...described } = found
      await saveToDevice(file, { ...described, keepCopy: true }).catch((error) =>
        failed(tr('保存失败：'), error),
      )
    },
    async share(path, onProgress, signal) {
      try {
        const known = await recent.find(resolved(path), async () => (await stat(path))?.size)
        const { file, ...described } = known ?? (await fetched(path, onProgress, signal))
        await shareFile(file, described)
      } catch (error) {
        failed(tr('分享失败：'), error)
      }
    },
    onReturn(again) {
      let wasThere = binding.reach === 'there'
      return ctl.changes.subscribe(() => {
        const isThere = binding.reach === 'there'
        if (isThere && !wasThere) again()
        wasThere = isThere
      })
    },
  }
}

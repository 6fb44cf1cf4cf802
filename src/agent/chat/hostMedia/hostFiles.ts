/*
 * Lets the messages of a conversation look up, read, save and share files of its computer. Paths
 * are resolved against the conversation's folder before they are asked for. Saving and sharing
 * both run inside downloads.bring and fetch through one helper, which shows a note and keeps the
 * result for a while; sharing looks among the kept ones first, saving fetches anew. Errors of both
 * end in one function that decides whether and where they are told.
 */
import { fetchFileFromHost } from '#files/computer/hostFiles.ts'
import { readHostFileBlob } from '#files/computer/readHostFileBlob.ts'
import { downloads } from '#files/phone/Downloads.ts'
import { isToastedSaveError } from '#files/phone/photoSaveError.ts'
import { showSaveToast } from '#files/phone/saveToast.ts'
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
  const recent = new RecentDownloads(
    () => systemClock.now(),
    () => chat.transcript.snapshot().messages.at(-1)?.id,
  )

  // Gives nothing for a refused command, a reply that is no record and a size out of range alike,
  // so callers needn't catch anything.
  const stat = async (path: string) => {
    const reply = await binding.hostCommand('fs.stat', { path: resolved(path) }).catch(() => undefined)
    const { size } = isRecord(reply) ? reply : {}
    return isNumberBetween(size, 0, Number.MAX_SAFE_INTEGER) ? { size } : undefined
  }
  const keyOf = (path: string) => `${binding.cacheKey}:${path}`
  const nameOf = (path: string) => lastSegment(path) || 'file'
  const fetched = async (
    path: string,
    onProgress: (percent: number) => void,
    shouldAbort: () => boolean,
  ): Promise<Downloaded> => {
    // The note has no end of its own. It is cleared below on success; when fetching throws, that
    // line is skipped and the failure handler replaces or clears it.
    notices.screen(tr('下载中：') + nameOf(path), Number.POSITIVE_INFINITY)
    const found = await fetchFileFromHost(ctl, host, resolved(path), {
      shouldAbort,
      // Stops at 99, since 996 of 1000 bytes would round to 100 before the file is there. Without
      // a total it stays at 0.
      onProgress: (done, total) => onProgress(total ? Math.min(99, Math.round((done / total) * 100)) : 0),
    })
    notices.screen(undefined)
    recent.keep(resolved(path), found)
    return found
  }
  /** Whoever has gone elsewhere hears of it, too. */
  const failed = (what: string, path: string, error: unknown, { aborted: isUnwanted }: AbortSignal) => {
    const isKnown = isUnwanted || isAbortError(error) || isToastedSaveError(error)
    const text = isKnown ? undefined : what + errorMessage(error)
    // An error that is to stay untold still passes undefined here, which takes away the note about
    // the download.
    notices.screen(chat.isInSight ? text : undefined, noteMs)
    if (text && !chat.isInSight) showSaveToast(text, nameOf(path))
  }

  return {
    where,
    stat,
    blob: (path, maxBytes, signal) => readHostFileBlob(ctl, host, resolved(path), { maxBytes, signal }),
    keyOf,
    save: (path) =>
      downloads.bring({ key: keyOf(path), name: nameOf(path) }, async (onProgress, signal) => {
        const shouldAbort = () => signal.aborted
        // The handler returns nothing, so a failed fetch leaves found undefined and saving ends
        // without a second message.
        const found = await fetched(path, onProgress, shouldAbort).catch((error) =>
          failed(tr('下载失败：'), path, error, signal),
        )
        if (!found) return
        const { file, ...described } = found
        await saveToDevice(file, { ...described, keepCopy: true, shouldAbort }).catch((error) =>
          failed(tr('保存失败：'), path, error, signal),
        )
      }),
    share: (path) =>
      downloads.bring({ key: keyOf(path), name: nameOf(path) }, async (onProgress, signal) => {
        const shouldAbort = () => signal.aborted
        try {
          const known = await recent.find(resolved(path), async () => (await stat(path))?.size)
          const { file, ...described } = known ?? (await fetched(path, onProgress, shouldAbort))
          await shareFile(file, { ...described, shouldAbort })
        } catch (error) {
          failed(tr('分享失败：'), path, error, signal)
        }
      }),
    onReturn(again) {
      // Remembers the last reach, so that again runs on the step from away to there and not on
      // every change while the computer stays in reach.
      let wasThere = binding.reach === 'there'
      return ctl.changes.subscribe(() => {
        const isThere = binding.reach === 'there'
        if (isThere && !wasThere) again()
        wasThere = isThere
      })
    },
  }
}

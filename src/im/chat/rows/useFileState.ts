/*
 * Tells in what state the file of a message is, from the transfers that run now, the index of
 * downloaded files and the age of the message. A running transfer also gives the percentage.
 */
import { knownAccount } from '#account/knownAccount.ts'
import { readImFilesIndex } from '#files/relay/downloadedFiles.ts'
import { type FileState, fileTransferState } from '#media/cards/fileTransferState.ts'
import { type ImFileBody, isPastFileRetention } from '#shared/im/fileBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useVisit } from '../ChatContext.ts'

/** Where the file of a message is now, and how far it has got. */
export function useFileState(message: ImMessage, { fileId }: ImFileBody): { state: FileState; pct: number } {
  const { ctl, messaging } = useIm()
  const { transfers } = messaging.sending
  const { now } = useStore(useVisit().mediaClock)
  const running = useStore(transfers, (view) => view.running.get(fileId))
  // The index is read within the selector, so it is asked again when the transfers change, and not
  // at all while this very file is under way.
  const downloaded = useStore(
    transfers,
    (view) => !view.running.has(fileId) && readImFilesIndex(knownAccount(ctl))[fileId] !== undefined,
  )
  // A message can be sending before its transfer is listed; it then counts as an upload at 0.
  const progress = running ?? (message.local === 'sending' ? { kind: 'up' as const, pct: 0 } : undefined)
  const expired = isPastFileRetention(message.at, now)
  return { state: fileTransferState({ progress, expired, downloaded }), pct: progress?.pct ?? 0 }
}

import { knownAccount } from '#account/knownAccount.ts'
import { isLocalFileId } from '#files/relay/chatFiles.ts'
import { tr } from '#i18n/locale.ts'
import { downloadBlob } from '#platform/browserFiles.ts'
import type { Clock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import { type ImFileBody, parseFileBody } from '#shared/im/fileBodies.ts'
import { isMediaExpired } from '#shared/im/mediaExpiry.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { isShareCancelled } from '#ui/texts/share.ts'
import type { MessagingSignIn } from '../../MessagingSignIn.ts'
import type { Notice } from '../../Notice.ts'
import type { Transfers } from './Transfers.ts'

interface Parts {
  signIn: MessagingSignIn
  clock: Clock
  notice: Notice
  transfers: Transfers
}

/** Brings files of messages to this phone and hands them to the user. */
export class MessageFiles {
  constructor(private readonly parts: Parts) {}

  /** Once at a time for each file; `transfers.cancel` ends it. */
  openMessageFile = async (message: ImMessage) => {
    const { clock, notice, transfers } = this.parts
    const file = message.type === 'file' ? parseFileBody(message.body, tr) : undefined
    if (isMediaExpired(message, clock.now())) return notice.showImNotice(tr('文件已过期'))
    if (!file || transfers.isRunning(file.fileId)) return
    if (isLocalFileId(file.fileId)) return notice.showImNotice(tr('还在发送中'))
    const ending = new AbortController()
    transfers.begin(file.fileId, 'down', () => ending.abort())
    const onProgress = (percent: number) => {
      if (isMediaExpired(message, clock.now())) ending.abort()
      else transfers.progress(file.fileId, 'down', percent)
    }
    try {
      await this.#handOver(file, onProgress, ending.signal)
    } catch (error) {
      if (!isShareCancelled(error) || ending.signal.aborted)
        notice.showImNotice(this.#failureText(message, error, ending.signal))
    } finally {
      transfers.end(file.fileId)
    }
  }

  #failureText(message: ImMessage, error: unknown, { aborted }: AbortSignal) {
    if (isMediaExpired(message, this.parts.clock.now())) return tr('文件已过期')
    if (aborted) return tr('已取消下载')
    const [text, failed] = [errorMessage(error), tr('下载失败')]
    return text.startsWith(failed) ? text : `${failed}: ${text}`
  }

  async #handOver(
    { fileId, name, size }: ImFileBody,
    onProgress: (percent: number) => void,
    signal: AbortSignal,
  ) {
    const { ctl } = this.parts.signIn
    const { downloadChatFile } = await import('#files/relay/downloadChatFile.ts')
    const options = { account: knownAccount(ctl), name, size, onProgress, signal }
    const found = await downloadChatFile(ctl, fileId, options)
    if (found.kind === 'blob') return downloadBlob(found.blob, name)
    const { saveCachedDownload } = await import('#files/phone/saveCachedDownload.ts')
    await saveCachedDownload(found.path, undefined, () => signal.aborted)
  }
}

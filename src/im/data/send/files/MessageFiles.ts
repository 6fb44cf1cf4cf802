import { knownAccount } from '#account/knownAccount.ts'
import { saveCachedDownload } from '#files/phone/saveCachedDownload.ts'
import { isLocalFileId } from '#files/relay/chatFiles.ts'
import { downloadChatFile } from '#files/relay/downloadChatFile.ts'
import { tr } from '#i18n/locale.ts'
import { downloadBlob } from '#platform/browserFiles.ts'
import type { Clock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import { signingOut } from '#relay/http/signIn.ts'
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

interface Opening {
  /** Shows it in the phone's own previewer instead of saving it. */
  preview?: boolean
}

interface FileOpening extends Opening {
  isExpired?: () => boolean
}

/** Brings files of messages to this phone and hands them to the user. */
export class MessageFiles {
  constructor(private readonly parts: Parts) {}

  /** Once at a time for each file; `transfers.cancel` ends it. */
  openMessageFile = async (message: ImMessage, options?: Opening) => {
    const { clock, notice } = this.parts
    const file = message.type === 'file' ? parseFileBody(message.body, tr) : undefined
    const isExpired = () => isMediaExpired(message, clock.now())
    if (isExpired()) return notice.showImNotice(tr('文件已过期'))
    if (file) await this.openFile(file, { ...options, isExpired })
  }

  /** Opens a file that stands in no message of its own. */
  openFile = async (file: ImFileBody, { isExpired = () => false, ...options }: FileOpening = {}) => {
    const { notice, transfers } = this.parts
    const { fileId } = file
    if (transfers.isRunning(fileId)) return
    if (isLocalFileId(fileId)) return notice.showImNotice(tr('还在发送中'))
    const ending = new AbortController()
    const end = () => ending.abort()
    const stop = signingOut.add(end)
    transfers.begin(fileId, 'down', end)
    const onProgress = (percent: number) => {
      if (isExpired()) ending.abort()
      else transfers.progress(fileId, 'down', percent)
    }
    try {
      await this.#handOver(file, options, onProgress, ending.signal)
    } catch (error) {
      if (!isShareCancelled(error) || ending.signal.aborted)
        notice.showImNotice(isExpired() ? tr('文件已过期') : failureText(error, ending.signal))
    } finally {
      stop()
      transfers.end(fileId)
    }
  }

  async #handOver(
    { fileId, name, size }: ImFileBody,
    { preview = false }: Opening,
    onProgress: (percent: number) => void,
    signal: AbortSignal,
  ) {
    const { ctl, isCurrent } = this.parts.signIn
    const options = { account: knownAccount(ctl), name, size, onProgress, signal }
    const found = await downloadChatFile(ctl, fileId, options)
    const isUnwanted = () => signal.aborted || !isCurrent()
    if (isUnwanted()) return
    if (found.kind === 'blob') return downloadBlob(found.blob, name)
    if (preview) {
      const { showInSystemPreview } = await import('#files/phone/systemPreview.ts')
      return showInSystemPreview(found.path, isUnwanted)
    }
    await saveCachedDownload(found.path, undefined, isUnwanted)
  }
}

function failureText(error: unknown, { aborted }: AbortSignal) {
  if (aborted) return tr('已取消下载')
  const [text, failed] = [errorMessage(error), tr('下载失败')]
  return text.startsWith(failed) ? text : `${failed}: ${text}`
}

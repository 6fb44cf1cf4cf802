import { apkFileName } from '#files/phone/apk.ts'
import { lastingAuth } from '#files/relay/chatFiles.ts'
import { tr } from '#i18n/locale.ts'
import { randomId } from '#platform/randomId.ts'
import { errorMessage } from '#relay/errors.ts'
import { aiConsentAccepted, ensureAiConsent } from '#shared/account/aiConsent.ts'
import { isDirectChat, isGroupChat, isPrivateAiChat, newChatWith } from '#shared/im/conversationIds.ts'
import type { ImFileBody } from '#shared/im/fileBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import type { ImQuote } from '#shared/im/quotes.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import type { Chats } from '../chats/Chats.ts'
import type { MessagingSignIn } from '../MessagingSignIn.ts'
import type { Notice } from '../Notice.ts'
import { KeptQueue } from '../outbox/KeptQueue.ts'
import type { Outbox } from '../outbox/Outbox.ts'
import { rowsWithLocalFiles, type SendQueueEntry } from '../outbox/queuedMessages.ts'
import { relayBaseOf, signedInBaseOf } from '../outbox/roads.ts'
import { PerChat } from '../PerChat.ts'
import type { Surroundings } from '../surroundings.ts'
import { baseIdOf } from '../threads/LocalRows.ts'
import type { Threads } from '../threads/Threads.ts'
import { withoutWithdrawn } from '../threads/withdrawn.ts'
import { Composers } from './composer/Composers.ts'
import { draftFileKeys } from './composer/composerDrafts.ts'
import { type AppPackage, localFileId, localFileKey, type OutgoingFiles } from './files/OutgoingFiles.ts'
import { Transfers } from './files/Transfers.ts'
import { Uploads } from './files/Uploads.ts'
import { destinationOf, messagesTo, type OutgoingPart, privateMessageTo } from './outgoing.ts'
import { PendingSaves } from './PendingSaves.ts'

const shortestVoiceMs = 600
const notKept = '消息暂存失败，请重试'
const relayUnknown = '暂无法确认原服务节点，请联网后重试'

interface SendingParts {
  signIn: MessagingSignIn
  surroundings: Surroundings
  chats: Chats
  threads: Threads
  notice: Notice
  outbox: Outbox
  files: OutgoingFiles
  /** Whether the user lets an AI have what reaches one in a group. */
  isAllowed: (conv: string, body: string) => Promise<boolean>
}

/** What is sent without being written in the composer. */
type DirectMessage =
  | { type: 'code' | 'location'; body: string }
  | { type: 'file'; fileId: string; fileName?: string; fileSize?: number; sticker?: { id: string } }

/** Why nothing can be sent to a conversation of which too little is known. */
function unreachable(parts: readonly OutgoingPart[]) {
  const texts = [tr(relayUnknown)]
  if (parts.some(({ type }) => type === 'file'))
    texts.push(tr('附件尚未上传，请联网后重试；关闭应用后可能需要重新选择'))
  return texts.join('；')
}

/** All that is written to an AI goes to its model, which the user has to agree to. */
const isAgreedTo = async (conv: string) =>
  !isPrivateAiChat(conv) || aiConsentAccepted() || (await ensureAiConsent())

const localFileKeys = (entry: SendQueueEntry) =>
  rowsWithLocalFiles(entry).map(({ file }) => localFileKey(file.fileId))

/** For a message of an earlier version, which doesn't say whose relay it was meant for. */
const relayQuestion = (base: string) => ({
  message: `${tr('发送时节点未确认。请核对当前节点，确认将这条已保留消息发送到：')} ${base}？`,
  confirmText: tr('重试'),
})

/** Sends what the user wants sent, and once more what didn't get through. Its answers tell whether the phone has it safe. */
export class Sending {
  /** What the user is writing, by conversation. */
  readonly composers: Composers
  /** How far files have got, by their ids. */
  readonly transfers = new Transfers()
  readonly uploads: Uploads
  readonly files: OutgoingFiles
  readonly #modelSaves = new PendingSaves()
  /** What was sent first enters the outbox first. */
  readonly #turns = new PerChat(() => oneAfterAnother())

  constructor(private readonly parts: SendingParts) {
    const { chats, files, notice, outbox, signIn, surroundings, threads } = parts
    this.files = files
    this.composers = new Composers({
      signIn,
      currentId: threads.currentId,
      firstId: (conv) => (isDirectChat(conv) ? newChatWith(chats.find(conv)?.peer ?? '') : conv),
      store: surroundings.keyValue,
      files,
      notify: notice.showImNotice,
    })
    this.uploads = new Uploads({
      queue: outbox.queue,
      files,
      transfers: this.transfers,
      notice,
      auth: lastingAuth(signIn.ctl),
      clock: surroundings.clock,
      time: outbox.time,
      onRelayKnown: signIn.onRelayKnown,
      isCurrent: signIn.isCurrent,
      currentId: threads.currentId,
      transport: surroundings.uploadTransport,
    })
    outbox.queue.subscribe(this.#emptyComposers)
    void this.#dropForgottenFiles()
  }

  /** What an earlier run of the app has left in the outbox isn't to be written any more. */
  #emptyComposers = () => {
    const { queue } = this.parts.outbox
    for (const entry of queue.items().filter(queue.isOwn))
      this.composers.of(entry.convKey).forget([entry.clientId, ...localFileKeys(entry)])
  }

  /** Files stay behind when the app ends in the moment in which their message is given up. */
  async #dropForgottenFiles() {
    const { signIn, surroundings } = this.parts
    const { clock, keyValue, outbox } = surroundings
    const kept = await this.files.kept()
    // A file goes from the draft to the outbox: in this order it is found in one of them.
    const drafted = new Set(draftFileKeys(keyValue))
    const isQueued = await new KeptQueue(outbox, signIn.me, clock, keyValue).finder().catch(() => undefined)
    if (!isQueued) return
    // With the relay a file has another id, though its message may still wait.
    void this.files.forget(kept.filter((key) => !drafted.has(key) && !isQueued(localFileId(key))))
  }

  /** A group's next message waits for this choice of a model, so that it reaches the colleague with the new one. */
  trackGroupModelSave = this.#modelSaves.track.bind(this.#modelSaves)

  sendChatMessage = (conv: string, message: DirectMessage): Promise<boolean> => {
    const part = (body: string) => this.#sendQuoting(conv, { id: randomId(), type: message.type, body })
    if (message.type !== 'file') return part(message.body)
    const { fileId, fileName, fileSize: size = 0, sticker } = message
    const name = fileName ?? (sticker ? '表情.gif' : tr('文件'))
    return part(JSON.stringify({ fileId, name, size, ...(sticker && { sticker }) }))
  }

  /** With the same `id` it is the same message, however often it is sent. */
  sendVoiceRecording = async (conv: string, recording: { blob: Blob; durationMs: number; id?: string }) => {
    const { blob, durationMs, id = randomId() } = recording
    const { clock } = this.parts.surroundings
    if (durationMs < shortestVoiceMs) {
      this.parts.notice.showImNotice(tr('说话时间太短'))
      return false
    }
    const type = blob.type || 'audio/webm'
    const name = `语音-${clock.now()}.${type.includes('mp4') ? 'm4a' : 'webm'}`
    const file = new File([blob], name, { type })
    return this.#sendFile(conv, id, file, {
      name,
      size: blob.size,
      voice: true,
      durationMs: Math.round(durationMs),
    })
  }

  /** Sends an app of this phone as its package. */
  shareInstalledApp = (conv: string, { label, packageName }: { label: string; packageName: string }) => {
    const name = apkFileName(label, packageName)
    return this.#sendFile(conv, randomId(), { packageName, name }, { name, size: 0 })
  }

  async #sendFile(conv: string, id: string, file: AppPackage | File, body: Omit<ImFileBody, 'fileId'>) {
    const isKept = this.files.add(id, file)
    const part = { id, type: 'file', body: JSON.stringify({ fileId: localFileId(id), ...body }) } as const
    const isReady = Promise.all([this.parts.isAllowed(conv, part.body), isKept]).then(
      ([isAllowed]) => isAllowed,
    )
    const isSent = await this.#sendQuoting(conv, part, isReady)
    if (!isSent && !this.parts.outbox.queue.find(id)) this.files.drop(id)
    return isSent
  }

  async #sendQuoting(conv: string, part: OutgoingPart, isReady?: Promise<unknown>) {
    const composer = this.composers.of(conv)
    const quote = composer.takeQuote()
    const isSent = await this.queueChatMessage(conv, [part], quote, isReady)
    if (!isSent && quote && !composer.snapshot().quoteDraft) composer.setQuoteDraft(quote)
    return isSent
  }

  /**
   * Shows the parts of a message at once, and gives them to the outbox, all or none, as soon as they are ready. They
   * aren't wanted after all if that comes to `false`.
   */
  async queueChatMessage(
    conv: string,
    parts: readonly OutgoingPart[],
    quoted: ImQuote | undefined,
    isReady?: Promise<unknown>,
  ): Promise<boolean> {
    const { notice, signIn, threads } = this.parts
    const shown = this.#show(conv, parts, quoted)
    const error = await this.#turns.of(threads.currentId(conv))(async () => {
      const entries = await shown
      if (typeof entries === 'string') return entries
      const isWanted = (await isReady) !== false && (await isAgreedTo(conv))
      return isWanted ? this.#queue(conv, entries) : ''
    })
    if (error === undefined) {
      notice.withdraw(tr(notKept))
      return true
    }
    if (error && signIn.isCurrent()) notice.showImNotice(error)
    for (const { id } of parts) threads.of(conv).local.remove(id)
    return false
  }

  /** The answer is what goes to the outbox, or why nothing can. */
  async #show(conv: string, parts: readonly OutgoingPart[], quoted: ImQuote | undefined) {
    const { outbox, threads } = this.parts
    const quote = quoted && withoutWithdrawn(quoted, threads.of(conv).snapshot().rows)
    const entries = await this.#entriesFor(conv, parts, quote)
    if (typeof entries === 'string') return entries
    for (const { file } of entries.flatMap(rowsWithLocalFiles)) await this.files.preview(file)
    const thread = threads.of(conv)
    thread.backToLatest()
    thread.local.add(...entries.flatMap((entry) => outbox.rowsOf(entry)))
    return entries
  }

  /** Why they can't be sent, if not. */
  async #queue(conv: string, entries: readonly SendQueueEntry[]): Promise<string | undefined> {
    try {
      if (isGroupChat(conv)) await this.#modelSaves.awaitGroupModelSaves(conv)
    } catch (error) {
      return tr(errorMessage(error))
    }
    const { outbox, threads } = this.parts
    // The user may have deleted it while it waited.
    const wanted = entries.filter(({ clientId }) => threads.of(conv).local.find(clientId).length)
    return !wanted.length || (await outbox.queue.enqueue(...wanted)) ? undefined : tr(notKept)
  }

  async #entriesFor(conv: string, parts: readonly OutgoingPart[], quote: ImQuote | undefined) {
    const { chats, signIn, surroundings } = this.parts
    const find = () => destinationOf(conv, chats.find(conv))
    const destination = find() ?? (await chats.refreshConversations().then(find))
    const about = { conv, quote, at: surroundings.clock.now() }
    const base = signedInBaseOf(signIn, surroundings)
    if (!destination || !base) return unreachable(parts)
    if (!('path' in destination)) return messagesTo(destination, parts, about)
    const isSupported = parts.every(({ type }) => type === undefined || type === 'file')
    if (!isSupported) return tr('此消息类型暂不支持发送给 AI')
    return [privateMessageTo(destination, parts, { ...about, base, account: signIn.me })]
  }

  /** Sends a message that was given up once more. */
  retryFailedMessage = async (
    { id }: Pick<ImMessage, 'id'>,
    confirm: (question: ReturnType<typeof relayQuestion>) => Promise<boolean>,
  ) => {
    const { notice, outbox } = this.parts
    const { queue } = outbox
    const entry = queue.find(baseIdOf(id))
    if (!entry) return notice.showImNotice(tr('发送失败'))
    if (queue.isElsewhere(entry)) return notice.showImNotice(tr('登录账号或服务节点已切换，消息未发送'))
    if (entry.error === undefined) return queue.flush()
    const base = relayBaseOf(this.parts.signIn)
    if (!base) return notice.showImNotice(tr(relayUnknown))
    if (!entry.relayBase && !(await confirm(relayQuestion(base)))) return
    if (!(await isAgreedTo(entry.convKey))) return
    const found = await Promise.all(localFileKeys(entry).map(this.files.find))
    const hasFiles = !found.includes(undefined)
    if (queue.isOwn(entry) && !hasFiles) return notice.showImNotice(tr('原文件已不在,请重新选择发送'))
    const isWanted = queue.find(entry.clientId)?.error !== undefined
    if (isWanted && !(await queue.retry(entry.clientId, hasFiles))) notice.showImNotice(tr(notKept))
  }

  /** Deletes a message that isn't sent; it never will be. */
  discardLocalMessage = async (conv: string, { id }: Pick<ImMessage, 'id'>) => {
    const { outbox } = this.parts
    const baseId = baseIdOf(id)
    const entry = outbox.queue.find(baseId)
    await outbox.discard(conv, baseId)
    if (entry) this.files.drop(...localFileKeys(entry))
  }
}

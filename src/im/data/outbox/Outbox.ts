import { tr } from '#i18n/locale.ts'
import { isPrivateAiChat, newChatPeer } from '#shared/im/conversationIds.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import type { Chats } from '../chats/Chats.ts'
import { revokeMessage } from '../live/revokeMessage.ts'
import type { Notice } from '../Notice.ts'
import type { OutgoingFiles } from '../send/files/OutgoingFiles.ts'
import { baseIdOf, type LocalMessage } from '../threads/LocalRows.ts'
import { Courier, type SendAck } from './Courier.ts'
import { type FinishParts, finishMessage } from './finishMessage.ts'
import { KeptQueue } from './KeptQueue.ts'
import { queuedRows, rowsWithLocalFiles, type SendQueueEntry } from './queuedMessages.ts'
import { relayBaseOf, roadsOf, signedInBaseOf } from './roads.ts'
import { SendingTime } from './SendingTime.ts'
import { SendQueue } from './SendQueue.ts'

interface Parts extends FinishParts {
  chats: Chats
  notice: Notice
  files: OutgoingFiles
  /** The relay has given a new chat an id of its own. */
  rename(from: string, to: string): void
}

/** What this phone sends: the queue, and the rows that show in each conversation how its messages stand. */
export class Outbox {
  readonly queue: SendQueue
  readonly time: SendingTime
  readonly #shown = new WeakSet<SendQueueEntry>()
  readonly #sentAt = new Map<string, number>()

  constructor(private readonly parts: Parts) {
    const { notice, signIn, surroundings, threads } = parts
    const { clock, keyValue, outbox, windows } = surroundings
    this.time = new SendingTime(surroundings)
    this.queue = new SendQueue({
      clock,
      time: this.time,
      windows,
      kept: new KeptQueue(outbox, signIn.me, clock, keyValue),
      courier: new Courier({ clock, ...roadsOf(signIn) }),
      relayBase: () => relayBaseOf(signIn),
      signedInBase: () => signedInBaseOf(signIn, surroundings),
      isCurrent: signIn.isCurrent,
      currentId: threads.currentId,
      finish: (entry) => finishMessage(parts, entry),
      readAgain: this.#readAgain,
      onSettled: this.#settleQueuedMessage,
      onFailed: (_, error) => notice.showImNotice(error),
      onGone: this.#gone,
    })
    void this.queue.ready.then(
      (isRead) => isRead || !signIn.isCurrent() || notice.showImNotice(tr('发送失败')),
    )
    this.queue.subscribe(this.#restoreQueuedRows)
    signIn.onRelayKnown(() => {
      // Only now it shows whether they are for this relay.
      for (const entry of this.queue.items()) void this.#show(entry)
      this.queue.flush()
    })
    threads.pulled.add((conv, rows) => {
      void this.queue.remove(...rows.map(({ id }) => id).filter(this.queue.find))
      for (const row of rows) if (this.queue.wasDeleted(row.id)) void this.#withdraw(conv, row)
    })
  }

  /** When the relay took a message of this phone, by the phone's own clock; that may differ from the relay's. */
  sentAt = (id: string) => this.#sentAt.get(baseIdOf(id))

  /** Deletes a message that doesn't count as sent; should the relay have it all the same, it is withdrawn. */
  async discard(conv: string, id: string) {
    const { threads } = this.parts
    const sent = threads
      .of(conv)
      .snapshot()
      .rows.find((row) => row.id === id && row.seq > 0)
    if (sent) return this.#withdraw(conv, sent)
    // One that is about to enter the queue looks for its row first.
    threads.of(conv).local.remove(id)
    await this.queue.discard(id)
  }

  async #withdraw(conv: string, { id, seq, type }: ImMessage) {
    const deleted = this.queue.remove(id)
    if (type !== 'revoked') await revokeMessage(this.parts, conv, seq)
    await deleted
  }

  #readAgain = async (conv: string) => {
    const { chats, threads } = this.parts
    const isNew = () => newChatPeer(threads.currentId(conv)) !== undefined
    // The relay tells the id of a new chat with its list.
    if (isNew() && !(await chats.refreshConversations())) return false
    if (isNew()) return true
    const reading = threads.catchUp(conv)
    await reading
    return reading !== undefined && !threads.of(conv).snapshot().hasFailed
  }

  /** The rows of a message as its conversation shows them. */
  rowsOf(entry: SendQueueEntry): LocalMessage[] {
    const isLeft = this.queue.isOwn(entry) && this.queue.isElsewhere(entry)
    const error = isLeft ? tr('登录账号或服务节点已切换，消息未发送') : entry.error
    return queuedRows(entry).map(({ quote, ...row }) => ({
      ...row,
      sender: this.parts.signIn.me,
      ...(quote && { quote: { ...quote } }),
      ...(error === undefined ? { local: 'sending' } : { local: 'failed', error }),
    }))
  }

  #restoreQueuedRows = () => {
    for (const entry of this.queue.items()) {
      if (this.#shown.has(entry)) continue
      this.#shown.add(entry)
      void this.#show(entry)
    }
  }

  async #show(entry: SendQueueEntry): Promise<void> {
    const { clientId, convKey } = entry
    const { files, threads } = this.parts
    const thread = threads.of(convKey)
    await Promise.all([thread.ready, ...rowsWithLocalFiles(entry).map(({ file }) => files.preview(file))])
    if (this.queue.find(clientId) !== entry) return
    // A new chat may have got its id meanwhile.
    if (threads.of(convKey) !== thread) return this.#show(entry)
    const isThere = thread.snapshot().rows.some(({ id, seq }) => id === clientId && seq > 0)
    if (!isThere) return thread.local.add(...this.rowsOf(entry))
    thread.local.remove(clientId)
    void this.queue.remove(clientId)
  }

  /** If it isn't at the relay, it was deleted. */
  #gone = async ({ clientId, convKey }: SendQueueEntry) => {
    const { signIn, threads } = this.parts
    await threads.catchUp(convKey)
    if (signIn.isCurrent() && !this.queue.find(clientId)) threads.of(convKey).local.remove(clientId)
  }

  #settleQueuedMessage = (entry: SendQueueEntry, { at, conv, messages, seq }: SendAck) => {
    const { chats, rename, surroundings, threads } = this.parts
    this.#sentAt.set(entry.clientId, surroundings.clock.now())
    const known = threads.currentId(entry.convKey)
    // The relay keeps the parts of a message to an assistant under ids of their own.
    const parts = messages ?? [{ seq, at: at || entry.queuedAt }]
    if (seq) threads.of(known).settle(entry.clientId, parts)
    if (newChatPeer(known) !== undefined && conv) return rename(known, conv)
    void threads.catchUp(conv || known, seq)
    if (isPrivateAiChat(entry.convKey)) chats.refreshSoon()
  }
}

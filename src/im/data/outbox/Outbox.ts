import { tr } from '#i18n/locale.ts'
import { isPrivateAiChat, newChatPeer } from '#shared/im/conversationIds.ts'
import type { Chats } from '../chats/Chats.ts'
import type { MessagingSignIn } from '../MessagingSignIn.ts'
import type { Notice } from '../Notice.ts'
import type { OutgoingFiles } from '../send/files/OutgoingFiles.ts'
import type { Surroundings } from '../surroundings.ts'
import type { LocalMessage } from '../threads/LocalRows.ts'
import type { Threads } from '../threads/Threads.ts'
import { Courier, type SendAck } from './Courier.ts'
import { KeptQueue } from './KeptQueue.ts'
import { queuedRows, rowsWithLocalFiles, type SendQueueEntry } from './queuedMessages.ts'
import { relayBaseOf, roadsOf } from './roads.ts'
import { SendQueue } from './SendQueue.ts'

interface Parts {
  signIn: MessagingSignIn
  surroundings: Surroundings
  chats: Chats
  threads: Threads
  notice: Notice
  files: OutgoingFiles
  /** The relay has given a new chat an id of its own. */
  rename(from: string, to: string): void
}

/** What this phone sends: the queue, and the rows that show in each conversation how its messages stand. */
export class Outbox {
  readonly queue: SendQueue
  readonly #shown = new WeakSet<SendQueueEntry>()

  constructor(private readonly parts: Parts) {
    const { notice, signIn, surroundings, threads } = parts
    const { clock, outbox, windows } = surroundings
    this.queue = new SendQueue({
      clock,
      windows,
      kept: new KeptQueue(outbox, signIn.me, clock),
      courier: new Courier({ clock, ...roadsOf(signIn) }),
      relayBase: () => relayBaseOf(signIn),
      isCurrent: signIn.isCurrent,
      currentId: threads.currentId,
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
    threads.pulled.add(
      (_, rows) => void this.queue.remove(...rows.map(({ id }) => id).filter(this.queue.find)),
    )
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

  #settleQueuedMessage = (entry: SendQueueEntry, { conv, messages, seq }: SendAck) => {
    const { chats, rename, threads } = this.parts
    const known = threads.currentId(entry.convKey)
    if (newChatPeer(known) !== undefined && conv) return rename(known, conv)
    if (messages) this.#mergePrivateRows(entry, messages)
    void threads.catchUp(conv || known, seq)
    if (isPrivateAiChat(entry.convKey)) chats.refreshSoon()
  }

  /** The relay keeps the parts of a message to an assistant under ids of their own. */
  #mergePrivateRows(entry: SendQueueEntry, messages: NonNullable<SendAck['messages']>) {
    const thread = this.parts.threads.of(entry.convKey)
    const rows = queuedRows(entry)
    if (messages.every(({ seq }) => thread.find(seq))) thread.local.remove(entry.clientId)
    else thread.local.rename(new Map(rows.map(({ id }, at) => [id, messages[at]?.id ?? id])))
  }
}

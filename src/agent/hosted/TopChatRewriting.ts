import { tr } from '#i18n/locale.ts'
import type { HostedChatApi } from './HostedChatApi.ts'
import type { TextEdit } from './HostedChatView.ts'
import { hasStatus, mayBeDone } from './hostedChatRequest.ts'
import type { OpenChat } from './OpenChat.ts'
import {
  isEditable,
  type TopChatMessage,
  type TopChatQueued,
  type TopChatSession,
  textOfTopChat,
} from './records.ts'
import type { EditKind, TopChatDrafts } from './TopChatDrafts.ts'

interface Parts {
  api: HostedChatApi
  drafts: TopChatDrafts
  isSignedIn: () => boolean
  model: () => string
  /** Runs what changes chats at the relay one after the other, messages that are being sent included. */
  inTurn: <T>(task: () => Promise<T>) => Promise<T>
}

/** Changes what was sent already: messages that wait, and those that were replied to. */
export class TopChatRewriting {
  constructor(
    private readonly open: OpenChat,
    private readonly parts: Parts,
  ) {
    open.onLoaded(this.#keepEdits)
  }

  editQueued = ({ id, text }: TopChatQueued) => this.writeQueuedEdit(id, text)

  writeQueuedEdit = (id: string, draft: string) => this.#write('queuedEdits', { id, draft })

  closeQueuedEdit = (id: string) => this.#close('queuedEdits', id)

  /** Shows a message's editor with what is written in it; it outlives the app. */
  #write(kind: EditKind, edit: TextEdit) {
    const { id: chat } = this.open.snapshot()
    if (!chat) return
    this.parts.drafts.keepEdit(chat, kind, edit)
    this.#show(kind, edit.id, edit)
  }

  #close(kind: EditKind, id: string) {
    const { id: chat } = this.open.snapshot()
    if (chat) this.parts.drafts.dropEdit(chat, kind, id)
    this.#show(kind, id)
  }

  #show(kind: EditKind, id: string, edit?: TextEdit) {
    const others = this.open.snapshot()[kind].filter((other) => other.id !== id)
    this.open.show({ [kind]: edit ? [...others, edit] : others })
  }

  /** The relay has it. */
  #arrived(chat: string, kind: EditKind, edit: TextEdit) {
    const { drafts } = this.parts
    // The user may write something else by now.
    if (!drafts.editsIn(chat)[kind].includes(edit)) return
    drafts.dropEdit(chat, kind, edit.id)
    if (this.open.isInSight({ id: chat })) this.#show(kind, edit.id)
  }

  /** It stands in its editor again, or in the composer if something else is written there by now. */
  #bringBack(chat: string, kind: EditKind, edit: TextEdit) {
    const { drafts } = this.parts
    if (!drafts.editsIn(chat)[kind].includes(edit)) drafts.add(chat, { text: edit.draft, attachments: [] })
    else if (this.open.isInSight({ id: chat })) this.#show(kind, edit.id, edit)
  }

  saveTopChatQueuedEdit = async (id: string) => {
    const { open, parts } = this
    const { id: chat, queued, queuedEdits } = open.snapshot()
    const entry = queued.find((one) => one.id === id)
    const edit = queuedEdits.find((one) => one.id === id)
    const text = edit?.draft.trim() ?? ''
    if (!chat || !edit || !entry || !(text || entry.imageCount)) return
    this.#show('queuedEdits', id)
    this.#showQueued(entry.id, [{ ...entry, text }])
    try {
      await parts.api.rewriteQueued(chat, entry.id, text)
      this.#arrived(chat, 'queuedEdits', edit)
    } catch (error) {
      this.#failUnlessGone(error, chat)
      this.#showQueued(entry.id, [entry])
      this.#bringBack(chat, 'queuedEdits', edit)
    }
    await this.#reload(chat)
  }

  cancelQueued = async (id: string) => {
    const { id: chat } = this.open.snapshot()
    if (!chat) return
    this.closeQueuedEdit(id)
    this.#showQueued(id, [])
    await this.parts.api.deleteQueued(chat, id).catch((error) => this.#failUnlessGone(error, chat))
    await this.#reload(chat)
  }

  /** Stops the reply that is being written and goes on with this message. */
  jumpQueue = async (id: string) => {
    const { open, parts } = this
    const { id: chat } = open.snapshot()
    if (!chat) return
    try {
      await parts.api.jump(chat, id)
    } catch (error) {
      this.#failUnlessGone(error, chat)
      if (!mayBeDone(error) && !hasStatus(error, 404)) return
    }
    open.expectReply(chat)
  }

  /** Opens the editor in place of the message, or says why not now. */
  editMessage = (message: TopChatMessage) => {
    const { open } = this
    if (!isEditable(message)) return
    if (open.snapshot().isRunning) return this.#sayBusy()
    open.show({ banner: undefined })
    this.writeMessageEdit(message.id, textOfTopChat(message))
  }

  writeMessageEdit = (id: string, draft: string) => this.#write('messageEdits', { id, draft })

  closeMessageEdit = (id: string) => this.#close('messageEdits', id)

  /** Sends the rewritten message in place of the old one and of all that followed it. */
  rerunTopChatMessage = async (id: string) => {
    const { open, parts } = this
    const { id: chat, isRunning, messageEdits, messages } = open.snapshot()
    const edit = messageEdits.find((one) => one.id === id)
    if (!chat || !edit || !parts.isSignedIn()) return
    if (isRunning) return this.#sayBusy()
    const model = parts.model()
    if (!model) return open.tell(tr('模型列表还没加载好,请稍候再发送。'), true)
    const text = edit.draft.trim()
    const hasPictures = messages.some(
      (one) => one.id === id && one.content.some(({ type }) => type === 'image'),
    )
    if (!text && !hasPictures) return
    open.reply.clear()
    this.#show('messageEdits', id)
    open.show({ error: undefined, banner: undefined, isRunning: true })
    const followers = messages.slice(messages.findIndex((one) => one.id === id) + 1)
    const hasBegun = await parts.inTurn(() => this.#rerun(chat, edit, { text, model }, followers))
    if (!hasBegun) return
    await this.#reload(chat)
    await open.loadTopChatSessions()
  }

  async #rerun(
    chat: string,
    edit: TextEdit,
    { text, model }: { text: string; model: string },
    followers: readonly TopChatMessage[],
  ) {
    const { open, parts } = this
    const { id } = edit
    try {
      await parts.api.rewrite(chat, id, { text, model }).catch(async (error) => {
        // A browser repeats a request by itself when the line breaks before its answer.
        const isOpen = mayBeDone(error) || hasStatus(error, 409)
        const isDone = isOpen && (await this.#hasRerun(chat, { id, text }, followers))
        if (!isDone) throw error
      })
    } catch (error) {
      if (open.isInSight({ id: chat })) open.show({ isRunning: false })
      this.#bringBack(chat, 'messageEdits', edit)
      // Another phone has deleted the message, or is being replied to: the chat itself shows that.
      if (hasStatus(error, 404, 409)) await open.reread(chat)
      else open.fail(error, { id: chat })
      return false
    }
    this.#arrived(chat, 'messageEdits', edit)
    open.begun(chat)
    return true
  }

  /** No answer came: the message stands there anew, and what followed it has gone. */
  async #hasRerun(
    chat: string,
    { id, text }: { id: string; text: string },
    followers: readonly TopChatMessage[],
  ) {
    const session = await this.parts.api.session(chat).catch(() => undefined)
    const message = session?.messages.find((one) => one.id === id)
    if (!session || !message || textOfTopChat(message).trim() !== text) return false
    return session.running || !session.messages.some((one) => followers.some((old) => old.id === one.id))
  }

  /** A message that is being edited may have left or been deleted: what was changed goes to the composer. */
  #keepEdits = (session: TopChatSession) => {
    const { messageEdits, queuedEdits } = this.open.snapshot()
    const isGone = (rows: readonly { id: string }[]) => (edit: TextEdit) =>
      !rows.some(({ id }) => id === edit.id)
    for (const edit of queuedEdits.filter(isGone(session.queued))) {
      this.closeQueuedEdit(edit.id)
      this.#toComposer(edit, session)
    }
    for (const edit of messageEdits.filter(isGone(session.messages))) {
      this.closeMessageEdit(edit.id)
      this.#toComposer(edit, session)
    }
  }

  #toComposer({ draft }: TextEdit, { id: chat, messages }: TopChatSession) {
    const text = draft.trim()
    if (messages.some((message) => message.role === 'user' && textOfTopChat(message).trim() === text)) return
    this.parts.drafts.add(chat, { text, attachments: [] })
    this.open.show({ banner: tr('这条消息已经发出或删除,你改的内容放回了输入框。') })
  }

  #sayBusy = () => this.open.show({ banner: tr('正在运行,请先停止再编辑') })

  #showQueued(id: string, now: TopChatQueued[]) {
    const { queued } = this.open.snapshot()
    this.open.show({ queued: queued.flatMap((entry) => (entry.id === id ? now : [entry])) })
  }

  /** What isn't there any more has been replied to or deleted, as the chat tells when it is read again. */
  #failUnlessGone(error: unknown, chat: string) {
    if (!hasStatus(error, 404)) this.open.fail(error, { id: chat })
  }

  #reload = async (chat: string) => {
    if (this.open.isInSight({ id: chat })) await this.open.loadTopChatSession(chat, false).catch(() => {})
  }
}

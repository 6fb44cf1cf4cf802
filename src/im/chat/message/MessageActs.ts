/*
 * Carries out the actions offered for a pressed message. Some only open another layer, some change
 * the composer or the selection, and others ask the relay and tell the outcome in a notice.
 * `MessageActions` picks a member by name and calls it after its sheet has closed, so everything
 * needed is held here from construction on. The asynchronous ones go step by step and return early
 * as soon as a step yields nothing to go on with.
 */
import { writeOn } from '#composer/composerText.ts'
import { ContentFiles } from '#forward/content/ContentFiles.ts'
import { tr } from '#i18n/locale.ts'
import { messageForPeople } from '#markdown/messageForPeople.ts'
import { errorMessage } from '#relay/errors.ts'
import { parseFileBody } from '#shared/im/fileBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { selectableMessageText } from '#shared/im/previews.ts'
import { noteTags } from '#shared/notebook/saveText.ts'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import { showToast } from '#ui/layers/toast.ts'
import type { WordSelectionSource } from '#ui/selection/WordSelection.ts'
import { copyToClipboard } from '#ui/texts/copyToClipboard.ts'
import { saveToNotebookWithToast } from '#ui/texts/saveToNotebook.ts'
import { askTwice } from '../../data/askTwice.ts'
import { revokeMessage } from '../../data/live/revokeMessage.ts'
import { copyToDrive } from '../../data/send/files/copyToDrive.ts'
import { hideMessage } from '../../data/send/hideMessage.ts'
import type { Im } from '../../Im.ts'
import type { ChatVisit } from '../ChatVisit.ts'
import { stickersFor } from '../stickers/stickersFor.ts'
import { addResult } from './addResult.ts'
import { copiedWords, quoteOfMessage, wordsOf } from './messageWords.ts'

/** As a part of what somebody wrote, where it stands there as it is. */
const linkIn = ({ agent, body, seq, type }: ImMessage, link: string) =>
  !agent && type !== 'code' && body.includes(link) ? { sourceSeq: seq, selectedText: link } : { text: link }

/** What the user can do with one message. It stays with the chat in which the message was pressed. */
export class MessageActs {
  /**
   * Read from the visit once, so a step that follows an `await` still names the chat in which the
   * action began.
   */
  readonly #conv: string

  constructor(
    private readonly im: Pick<Im, 'ctl' | 'places'>,
    private readonly visit: ChatVisit,
    private readonly message: ImMessage,
    private readonly words?: WordSelectionSource,
    private readonly link?: string,
  ) {
    this.#conv = visit.conv
  }

  react = (emoji: string) => void this.visit.messaging.reactions.of(this.#conv).react(this.message.seq, emoji)

  quoteMessage = () => {
    this.visit.composer.setQuoteDraft(quoteOfMessage(this.message))
    writeOn(this.visit.field.current)
  }

  forward = () => this.visit.layers.show({ kind: 'forward', messages: [this.message], merge: false })

  forwardToAi = () => this.visit.layers.show({ kind: 'forwardToAi', message: this.message })

  copy = () => void copyToClipboard(copiedWords(this.message))

  /** Goes on from the word that the finger held. */
  pickWords = () => {
    // Without held words there is nothing to go on from. Otherwise the `data-im-touch-menu`
    // attribute is taken off the message's body before the layer for moving the ends opens on the
    // same source.
    const source = this.words
    if (!source) return
    delete source.body.dataset.imTouchMenu
    this.visit.layers.show({ kind: 'words', source })
  }

  /**
   * The spread hands over both `text` and `code`, the two fields this layer needs.
   */
  selectText = () => this.#withText((text) => this.visit.layers.show({ kind: 'text', ...text }))

  explode = () => this.#withText(({ text }) => this.visit.layers.show({ kind: 'chips', text }))

  /**
   * The speech module is loaded on first use. The two failures are caught apart: the second
   * argument of `then` handles only a failed import, while an error from the reading itself is
   * shown with its own message.
   */
  readAloud = () =>
    void import('#voice/speech/speaker.ts').then(
      ({ readAloud }) =>
        readAloud(wordsOf(this.message)).catch((error: unknown) => showToast(tr(errorMessage(error)))),
      () => showToast(tr('操作失败')),
    )

  saveToNotebook = () => void saveToNotebookWithToast(this.im.ctl, noteTags.chat, wordsOf(this.message))

  addToResults = () => addResult(this.im.ctl, this.#conv, { op: 'create', sourceSeq: this.message.seq })

  /**
   * How the link is sent depends on `linkIn`. If it stands word for word in a message that is
   * neither an agent's nor code, the result refers to that message by `sourceSeq` and
   * `selectedText`; otherwise the link goes alone as `text`.
   */
  addLinkToResults = () => {
    const { link, message } = this
    if (link) addResult(this.im.ctl, this.#conv, { op: 'create', ...linkIn(message, link) })
  }

  save = () => void this.visit.messaging.files.openMessageFile(this.message)

  addToDrive = async () => {
    const { notice, signIn } = this.visit.messaging
    const { body, seq } = this.message
    const file = parseFileBody(body)
    if (!file) return
    // Checked before the notice of progress, so nobody is told that a copy has begun when it
    // can't.
    if (!this.im.ctl.httpAuth()) return notice.showImNotice(tr('请先登录'))
    notice.showImNotice(tr('正在添加到我的云盘…'))
    const reply = await copyToDrive(signIn, { conv: this.#conv, seq }, file)
    if (!reply) return
    // Only an error that came with a status is shown in its own words. One without a status makes
    // this false, and the general failure text is used below.
    const refusal = reply.status !== undefined && reply.error
    if (reply.ok?.file) notice.showImNotice(tr('已添加到我的云盘 › 来自聊天的文件'))
    else notice.showImNotice(refusal || tr('添加到云盘失败'))
  }

  keepAsSticker = async () => {
    const { notice, signIn } = this.visit.messaging
    const { fileId = '', name = '' } = parseFileBody(this.message.body) ?? {}
    const files = new ContentFiles(this.im.ctl, undefined, { origin: '', text: '' })
    // Whoever gets it later isn't to learn where it was taken.
    const sticker = await files.forPeople(fileId, name).catch(() => undefined)
    if (sticker === undefined) return notice.showImNotice(tr('收藏失败'))
    // Sends the id that `forPeople` returned, not the `fileId` of the message.
    const reply = await askTwice(signIn, '/app/im/favs', { fileId: sticker })
    if (!reply) return
    if (!reply.ok) return notice.showImNotice(reply.error || tr('收藏失败'))
    // Added to the local favourites only after the relay has agreed, so a refused sticker doesn't
    // turn up there.
    stickersFor(this.visit.messaging).addFavourite(sticker)
    // Compared with `false` on purpose: a reply that leaves `added` out counts as newly kept.
    notice.showImNotice(tr(reply.ok.added === false ? '已经在收藏里了' : '已收藏为表情'))
  }

  select = () => this.visit.selection.begin(this.message.seq)

  report = () =>
    this.visit.layers.show({
      kind: 'report',
      target: { kind: 'message', conv: this.#conv, seq: this.message.seq },
    })

  /**
   * Hides the message only after a yes. `withdraw` below, in contrast, asks nothing here and goes
   * straight to `revokeMessage`.
   */
  deleteForMe = async () => {
    const isSure = await confirmDialog({
      message: tr('删除这条消息?只有你看不到它,群里其他人和对方照常可见。'),
      confirmText: tr('删除'),
      danger: true,
      until: this.im.places.left,
    })
    if (isSure) await hideMessage(this.visit.messaging, this.#conv, this.message)
  }

  withdraw = () => void revokeMessage(this.visit.messaging, this.#conv, this.message.seq)

  /**
   * The common way for `selectText` and `explode` to get at the text. A message that yields no
   * selectable text opens no layer at all, so neither has to deal with an empty one.
   */
  #withText(use: (text: { text: string; code: boolean }) => void) {
    const text = selectableMessageText(messageForPeople(this.message))
    if (text) use(text)
  }
}

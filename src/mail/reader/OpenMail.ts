import { downloads } from '#files/phone/Downloads.ts'
import { FileTrouble } from '#files/phone/FileTrouble.ts'
import { saveFileFromBase64 } from '#files/phone/smallFiles.ts'
import { Store } from '#shared/Store.ts'
import { isShareCancelled } from '#ui/texts/share.ts'
import type { MailBackend } from '../engine/MailBackend.ts'
import { isRenumbered } from '../engine/MailDirectError.ts'
import { mailErrorText } from '../engine/mailErrorText.ts'
import type { MailAccountRow, MailMessage, MailMessageRef } from '../engine/mailRecords.ts'
import type { RecentMails } from './RecentMails.ts'

const attachmentMs = 300_000

interface View {
  /** While it is read there may be the one of a moment ago. */
  message: MailMessage | undefined
  isLoading: boolean
  /** Why there is no message, or what else went wrong while it is in sight. */
  error: string
}

interface OpenMailParts {
  backend: Pick<MailBackend, 'command' | 'cancel' | 'hold' | 'onMessageReady'>
  recent: RecentMails
  saveFile?: typeof saveFileFromBase64
  /** The list that led here knows the mail by a number that it no longer has. */
  onRenumbered?: () => void
}

const isAt = (place: MailMessageRef, { mailbox, uidValidity, uid }: MailMessageRef) =>
  place.mailbox === mailbox && place.uidValidity === uidValidity && place.uid === uid

/** One mail of one account, for as long as its page is open. */
export class OpenMail extends Store<View> {
  /** Another one for each reading; nothing counts that began under an earlier one. */
  #reading: object | undefined
  /** Why an attachment didn't come. */
  readonly trouble = new FileTrouble()

  constructor(
    readonly account: Pick<MailAccountRow, 'id' | 'email'>,
    readonly place: MailMessageRef,
    private readonly parts: OpenMailParts,
  ) {
    super({ message: undefined, isLoading: true, error: '' })
  }

  /** Reads the mail, for which nothing comes any more after the answer was called. */
  readonly open = () => {
    void this.load()
    return () => {
      this.#reading = undefined
    }
  }

  readonly load = async () => {
    const { account, place } = this
    const { backend, recent } = this.parts
    const reading = {}
    this.#reading = reading
    // A list that is being fetched would keep the mail waiting.
    backend.cancel(account.id)
    this.change({ message: recent.find(account.id, place), isLoading: true, error: '' })
    let hasCome = false
    const unlisten = backend.onMessageReady((accountId, message) => {
      if (this.#reading !== reading || accountId !== account.id || !isAt(place, message)) return
      hasCome = true
      this.change({ message, isLoading: false })
    })
    try {
      const { mailbox, uidValidity, uid } = place
      const params = { accountId: account.id, mailbox, uidValidity, uid }
      const { message } = await backend.command('mail.message', params)
      if (this.#reading !== reading) return
      if (isAt(place, message)) recent.keep(account.id, message)
      this.change({ message, isLoading: false })
    } catch (error) {
      if (this.#reading !== reading) return
      if (isRenumbered(error)) this.parts.onRenumbered?.()
      const text = mailErrorText(error)
      this.change({ isLoading: false, error: text, ...(!hasCome && { message: undefined }) })
    } finally {
      unlisten()
    }
  }

  /** Reads it again if it couldn't be read; what is under way may wait on a line that is gone. */
  readonly lineIsBack = () => {
    const { isLoading, message } = this.snapshot()
    if (isLoading || !message) void this.load()
  }

  #keyOf(index: number) {
    const { mailbox, uidValidity, uid } = this.place
    return `mail:${JSON.stringify([this.account.id, mailbox, uidValidity, uid, index])}`
  }

  /** The attachment that is on its way among the `downloads`. */
  readonly fetching = () =>
    this.snapshot().message?.attachments.find(({ index }) => downloads.find(this.#keyOf(index)))?.index

  /** Fetches an attachment and hands it to the phone, also when the mail is left meanwhile. */
  readonly saveMailAttachment = async (index: number) => {
    const { message } = this.snapshot()
    if (!message || this.fetching() !== undefined) return
    const { backend, saveFile = saveFileFromBase64 } = this.parts
    const name = message.attachments.find((attachment) => attachment.index === index)?.filename ?? ''
    this.trouble.tell(undefined, name)
    const letGo = backend.hold()
    await downloads
      .bring({ key: this.#keyOf(index), name }, async (_, signal) => {
        const { mailbox, uidValidity, uid } = message
        const params = { accountId: this.account.id, mailbox, uidValidity, uid, index }
        const file = await backend.command('mail.attachment', params, attachmentMs)
        if (!signal.aborted) await saveFile(file.base64, file.filename, file.contentType)
      })
      .catch((error) => isShareCancelled(error) || this.trouble.tell(mailErrorText(error), name))
    letGo()
  }
}

import { tr } from '#i18n/locale.ts'
import { Store } from '#shared/Store.ts'
import type { MailBackend } from '../engine/MailBackend.ts'
import { mailErrorText } from '../engine/mailErrorText.ts'
import type { MailAccountRow, MailDraft, MailDraftText } from '../engine/mailRecords.ts'

const sendingMs = 300_000

/** It has an id once it was saved. */
type Written = MailDraftText & Partial<Pick<MailDraft, 'id' | 'mayHaveLeft'>>

interface View {
  draft: Written
  busy: 'saving' | 'sending' | 'deleting' | undefined
  note: string
  /** The note tells of something done, not of trouble. */
  isGood: boolean
  /** Somebody has written here: the phone keeps it, unless it is full, until it may have left. */
  fate: 'kept' | 'tooBig' | 'mayHaveLeft' | undefined
  /** It stands in no draft as it is by now. */
  isUnsaved: boolean
}

const unclear = () => tr('发送结果未知，请先核对已发送；这封草稿已禁止重发。')

const empty: MailDraftText = { to: '', cc: '', subject: '', body: '' }

/** A mail on its way from the first word to the post. It leaves from the account that it was begun with, or not at all. */
export class MailBeingWritten extends Store<View> {
  /** Another one each time its page is opened; nothing counts that began under an earlier one. */
  #visit: object | undefined
  /** It may have left: nobody is to find it again and send it twice. */
  #mayHaveLeft

  constructor(
    readonly account: Pick<MailAccountRow, 'id' | 'email'>,
    private readonly backend: Pick<MailBackend, 'command' | 'cancel'>,
    begun: Written = empty,
    /** Keeps what is written on the phone; nothing once it mustn't be sent any more. Answers whether there is room. */
    private readonly keep: (draft: (Written & { isSaved: boolean }) | undefined) => boolean = () => true,
  ) {
    const { id, mayHaveLeft = false, to, cc, subject, body, leftOut } = begun
    super({
      draft: { ...(id && { id }), to, cc, subject, body, ...(leftOut && { leftOut }) },
      ...{ busy: undefined, note: mayHaveLeft ? unclear() : '', isGood: false },
      ...{ fate: undefined, isUnsaved: false },
    })
    this.#mayHaveLeft = mayHaveLeft
  }

  /** An answer to a mail, with nothing written yet above what it cites. */
  get isFreshAnswer() {
    const { draft, fate } = this.snapshot()
    return !fate && !draft.id && draft.body !== ''
  }

  /** The answer ends all that is done for it, and with it whatever else the account is asked for. */
  readonly open = () => {
    this.#visit = {}
    return () => {
      this.#visit = undefined
      if (!this.snapshot().busy) return
      this.backend.cancel(this.account.id)
      this.change({ busy: undefined })
    }
  }

  readonly write = (changes: Partial<MailDraftText>) => {
    const { draft, isGood, note } = this.snapshot()
    // What was said to be saved isn't what stands there now.
    this.change({ draft: { ...draft, ...changes }, note: isGood ? '' : note, isGood: false, isUnsaved: true })
    this.#keepText()
  }

  /** Takes up what the phone has kept. */
  readonly resume = (isSaved: boolean) => {
    this.change({ isUnsaved: !isSaved })
    this.#keepText()
  }

  readonly save = () =>
    this.#alone('saving', async () => {
      const saved = await this.#save()
      if (saved?.isFull) this.change({ note: tr('手机存不下这份草稿，离开邮箱前请先发送') })
      else if (saved) this.change({ note: tr('草稿已保存'), isGood: true })
    })

  /** Answers whether the saved draft is gone. */
  readonly delete = async (): Promise<boolean> => {
    const { id: draftId } = this.snapshot().draft
    let isGone = false
    await this.#alone('deleting', async (isWanted) => {
      if (draftId) await this.backend.command('mail.draftDelete', { accountId: this.account.id, draftId })
      isGone = isWanted()
    })
    return isGone
  }

  /** Sends the mail as the user has confirmed it, at most once; answers whether it has left. */
  readonly send = async (confirm: (draft: MailDraft) => Promise<boolean>): Promise<boolean> => {
    let hasLeft = false
    await this.#alone('sending', async (isWanted) => {
      const draft = (await this.#save())?.draft
      if (!draft || !(await confirm(draft)) || !isWanted()) return
      const place = { accountId: this.account.id, draftId: draft.id }
      const { token } = await this.backend.command('mail.grant', place)
      if (!isWanted()) return
      this.#mark(true)
      const sending = this.backend.command('mail.send', { ...place, directToken: token }, sendingMs)
      const result = await sending.catch((error: unknown) => {
        // Only one that surely hasn't left gets no answer.
        if (isWanted()) this.#mark(false)
        throw error
      })
      // Meanwhile another mail may be kept in its place.
      if (!isWanted()) return
      this.#mark(result.outcome !== 'failed')
      hasLeft = result.outcome === 'sent'
      if (result.outcome === 'unknown') this.change({ note: unclear() })
      if (result.outcome === 'failed') {
        const reason = result.message || '发送失败，请检查网络和邮箱授权码后重试。'
        this.change({ note: mailErrorText(new Error(reason)) })
      }
    })
    return hasLeft
  }

  #mark(mayHaveLeft: boolean) {
    this.#mayHaveLeft = mayHaveLeft
    this.#keepText()
  }

  #keepText() {
    const { draft, isUnsaved } = this.snapshot()
    const hasRoom = this.keep(this.#mayHaveLeft ? undefined : { ...draft, isSaved: !isUnsaved })
    this.change({ fate: this.#mayHaveLeft ? 'mayHaveLeft' : hasRoom ? 'kept' : 'tooBig' })
  }

  /** Does one thing at a time: what is asked for meanwhile is a second tap. */
  async #alone(busy: View['busy'], act: (isWanted: () => boolean) => Promise<void>) {
    if (this.snapshot().busy) return
    const visit = this.#visit
    const isWanted = () => this.#visit === visit
    this.change({ busy, note: '', isGood: false })
    try {
      await act(isWanted)
    } catch (error) {
      if (isWanted()) this.change({ note: mailErrorText(error) })
    } finally {
      if (isWanted()) this.change({ busy: undefined })
    }
  }

  /** Saves what is written; nothing once the page was left. */
  async #save() {
    const visit = this.#visit
    const params = { accountId: this.account.id, draft: this.snapshot().draft }
    const saved = await this.backend.command('mail.draftSave', params)
    if (this.#visit !== visit) return undefined
    const { id, to, cc, subject, body } = saved.draft
    const draft = { ...this.snapshot().draft, id, to, cc, subject, body }
    this.change({ draft, isUnsaved: false })
    if (this.snapshot().fate) this.#keepText()
    return saved
  }
}

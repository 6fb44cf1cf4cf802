/*
 * Keeps the announcements of one organisation as a paged list, beside which of them is unfolded
 * and which read notes were refused. Rows come in through `#fetch`, which lays the ids noted as
 * read in this visit over what the relay says. `reload` reads the list again on a 'notice' of the
 * organisation and after a read note or a write that went well. Publishing, editing and removing
 * pass through `#written` and answer with the trouble, or with undefined when there was none.
 */
import { tr } from '#i18n/locale.ts'
import { sameAccount } from '#shared/account/names.ts'
import { Store } from '#shared/Store.ts'
import { Pages } from '#shared/sync/Pages.ts'
import { Reload } from '#shared/sync/Reload.ts'
import { limitCounter } from '#shared/text/codePoints.ts'
import type { Organisation } from '../Organisation.ts'
import { isOutdated } from '../papers/edited.ts'
import { fetchPapers } from '../papers/fetchPapers.ts'
import type { PaperDraft } from '../papers/keptPapers.ts'
import { onPaper } from '../papers/onPaper.ts'
import { changeOnce, sendOnce, type Trouble, trimmed, type Written } from '../papers/sendOnce.ts'
import { type OaAnnouncement, readAnnouncement } from './announcement.ts'

export const titleLimit = 64
export const bodyLimit = 8000

interface BoardView {
  /** The one that is unfolded. */
  opened?: string | undefined
  /** Why the relay hasn't noted that something was read, by its id. */
  readErrors: ReadonlyMap<string, string>
}

/** What keeps an announcement from being published. */
export function announcementProblem({ body, title }: Written) {
  // Spaces alone count as nothing written.
  if (!title.trim() || !body.trim()) return '标题和正文都要填'
  if (limitCounter(title, titleLimit).over || limitCounter(body, bodyLimit).over)
    return '标题最多 64 字，正文最多 8000 字'
}

/** The announcements of an organisation, and which of them the user has read. */
export class AnnouncementBoard extends Store<BoardView> {
  readonly list: Pages<OaAnnouncement, number>
  readonly #reload: Reload
  /** Noted by the relay during this visit, though a list that was on its way may not know it. */
  readonly #read = new Set<string>()
  /**
   * Ids whose read note is on its way. A text can be seen several times before the relay answers,
   * and only the first sighting may ask.
   */
  readonly #reading = new Set<string>()

  constructor(private readonly organisation: Organisation) {
    super({ readErrors: new Map() })
    // `#fetch` is an arrow field, set as soon as `super` has returned, so it can be handed over
    // here and keeps its `this`.
    this.list = new Pages<OaAnnouncement, number>({ idOf: ({ id }) => id, fetch: this.#fetch })
    this.#reload = new Reload(this.list.reload)
  }

  get me() {
    return this.organisation.signIn.me
  }

  reload = () => this.#reload.refresh()

  protected override whileHeard() {
    void this.reload()
    return onPaper(this.organisation, ['notice'], () => void this.reload())
  }

  /**
   * There is room for one id, so unfolding '2' folds '1', and toggling '2' again leaves none.
   */
  toggle = (id: string) => this.change({ opened: this.snapshot().opened === id ? undefined : id })

  fold = () => this.change({ opened: undefined })

  find = (id: string) => this.list.snapshot().rows.find((row) => row.id === id)

  /** The text of an announcement is in sight. */
  markRead = async (id: string) => {
    const { opened, readErrors } = this.snapshot()
    // A refused note isn't repeated by itself: its id stays in `readErrors` until `retryRead`
    // takes it out. Otherwise each new sighting would ask the relay again.
    if (opened !== id || !this.find(id)?.isUnread || this.#reading.has(id) || readErrors.has(id)) return
    this.#reading.add(id)
    const answer = await this.organisation.ask('POST', `${announcementPath(id)}/read`)
    this.#reading.delete(id)
    if (answer?.ok) {
      // Has to come before the edit of the list, because `#asRead` looks the id up here. The
      // reload after it brings the new counts.
      this.#read.add(id)
      this.list.edit((rows) => rows.map(this.#asRead))
      return this.reload()
    }
    const error = answer?.error || tr('已读记录失败，请重试')
    // Without any answer no error is kept, so the next sighting may ask again.
    if (answer) this.change({ readErrors: new Map([...this.snapshot().readErrors, [id, error]]) })
  }

  retryRead = (id: string) => {
    // Sends nothing itself. Once the error is gone, `AnnouncementEntry` lets the text be watched
    // again, and its being in sight leads back to `markRead`.
    this.change({ readErrors: new Map([...this.snapshot().readErrors].filter(([other]) => other !== id)) })
  }

  /** Answers with what went wrong, and so do the others below. */
  publish = (draft: PaperDraft, keep: (lost: PaperDraft['lost']) => void) => {
    const body = trimmed(draft)
    return this.#written(() =>
      sendOnce(body, {
        lost: draft.lost,
        keep,
        shown: this.list.snapshot().rows,
        newest: async () => {
          // Asks for the first page apart from `list`; one that can't be had counts as no rows.
          // Others' rows are left out, so the same words from somebody else aren't taken for this
          // draft.
          const rows = (await this.#fetch())?.rows ?? []
          return rows.filter(({ author }) => sameAccount(author.username, this.me))
        },
        send: () => this.organisation.ask('POST', `${this.organisation.path}/announcements`, { body }),
      }),
    )
  }

  /** Whether a draft may still take the place of the newest text, which may be on its way just now. */
  maySave = async (id: string, draft: PaperDraft) => {
    if (this.list.snapshot().isLoading) await this.reload()
    const row = this.find(id)
    // After a failed load the row may be old, so it can't vouch for the draft.
    return !this.list.snapshot().error && row?.canManage && !isOutdated(draft, row)
  }

  edit = (id: string, draft: Written) => {
    const body = trimmed(draft)
    return this.#changeOne('PATCH', id, body, () => {
      // Compared with the trimmed text, since that is what was sent. A row that is gone counts as
      // not changed.
      const row = this.find(id)
      return row?.title === body.title && row.body === body.body
    })
  }

  remove = (id: string) =>
    this.#changeOne('DELETE', id, undefined, () => {
      // A missing row proves the removal only if the list could be read.
      const { error } = this.list.snapshot()
      return !error && !this.find(id)
    })

  #changeOne(method: string, id: string, body: Written | undefined, isDone: () => boolean) {
    const hasHappened = async () => {
      await this.reload()
      return isDone()
    }
    // The request starts here, before `#written` runs; `changeOnce` gets its promise, and
    // `hasHappened` to look in a fresh list.
    const asked = this.organisation.ask(method, announcementPath(id), { body })
    return this.#written(() => changeOnce(asked, hasHappened))
  }

  async #written(write: () => Promise<Trouble | undefined>) {
    const trouble = await write()
    // Not awaited, so the writer gets the outcome without waiting for the list.
    if (trouble === undefined) void this.reload()
    return trouble
  }

  /**
   * Works in one direction: it can turn an unread row into a read one, never back.
   */
  #asRead = (row: OaAnnouncement) => (this.#read.has(row.id) ? { ...row, isUnread: false } : row)

  #fetch = async (offset = 0) => {
    const page = await fetchPapers(this.organisation, 'announcements', {
      offset,
      read: readAnnouncement,
      trouble: '公告暂时无法加载',
    })
    return page && { ...page, rows: page.rows.map(this.#asRead) }
  }
}

/**
 * Encoded, so that an id with a slash stays one segment of the path.
 */
const announcementPath = (id: string) => `/app/oa/announcements/${encodeURIComponent(id)}`

import { isUncertain } from '#shared/isUncertain.ts'
import { type KeyedRequest, type OnceOnly, type RequestKeys, requestKeys } from '#shared/RequestKeys.ts'
import { resultTextMaxChars } from '#shared/results/limits.ts'
import { Store } from '#shared/Store.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import { followNote, keptNotesOf, markSent, wasSent, writtenSince } from '../../discussion/KeptNotes.ts'
import { MentionDraft } from '../../discussion/MentionDraft.ts'
import { mayReach } from '../../discussion/mayReach.ts'
import { isSame, type ReplyTarget, withAuthor, withQuote } from '../../discussion/replyTarget.ts'
import type { DraftAttachment } from '../../files/draftAttachment.ts'
import { keepAttachments } from '../../files/keptAttachments.ts'
import { peopleOf } from '../../people/People.ts'
import type { ResultComment } from '../../records/comment.ts'
import type { ParticipantRef } from '../../records/fields.ts'
import type { Workbench } from '../../Workbench.ts'
import { CommentUploads } from './CommentUploads.ts'
import type { DetailActs } from './DetailActs.ts'

interface Parts {
  workbench: Workbench
  /** The result that is written about. */
  id: string
  acts: DetailActs
  shownRevision: () => number
  /** Asks what has been said since. */
  readNew: () => Promise<unknown>
  onPosted: (comment: ResultComment | undefined, mentions: readonly ParticipantRef[]) => void
  keys?: RequestKeys
}

/** Nobody knows whether it has arrived. */
interface OpenPost {
  text: string
  fileIds: readonly string[]
  request: KeyedRequest
  /** What had been said before. */
  before: readonly ResultComment[]
}

/** The comment that somebody is writing. */
export class CommentWriting extends Store<{ reply: ReplyTarget | undefined }> {
  readonly draft: MentionDraft
  readonly uploads = new CommentUploads()
  #open: OpenPost | undefined
  #seen: readonly ResultComment[] = []
  #forgotten: Promise<void> | undefined

  constructor(private readonly parts: Parts) {
    const kept = keptNotesOf(parts.workbench).get(parts.id)
    super({ reply: kept?.target })
    this.draft = new MentionDraft(this.#people, kept)
    this.draft.subscribe(this.#keep)
    void keepAttachments(parts.workbench, parts.id, this.uploads).then(() => this.look(this.#seen))
  }

  /** While its result is open. */
  follow = () =>
    followNote(this.parts.workbench, this.parts.id, {
      draft: this.draft,
      reply: () => this.snapshot().reply,
      showReply: (reply) => this.change({ reply }),
      isSending: () => this.parts.acts.snapshot().isBusy,
    })

  answer = (reply: ReplyTarget | undefined) => {
    this.change({ reply })
    this.#keep()
  }

  /** What was picked while something is being sent goes with the next comment. */
  add = async (items: readonly DraftAttachment[]) => {
    await this.parts.acts.whenIdle()
    void this.uploads.add(items)
  }

  send = () => this.parts.acts.runDetailAction(this.#postResultComment, true)

  /** Sends a recording with all that is written; whoever has let go of it wants that, whatever else is under way. */
  record = (item: DraftAttachment) =>
    this.parts.acts.runLater(async () => {
      await this.uploads.add([item])
      const { draft } = this.draft.snapshot()
      if (canPost(draft, this.snapshot().reply, this.uploads.snapshot().uploads))
        await this.#postResultComment()
    }, true)

  /** A comment whose answer was lost may turn up in the discussion. */
  look(comments: readonly ResultComment[]) {
    this.#seen = comments
    if (!this.parts.acts.snapshot().isBusy) this.#findOpen()
  }

  #findOpen() {
    const open = this.#open
    const me = this.#people().find(({ self }) => self)
    if (!me) return
    const all = this.#seen.filter(({ author }) => isSame(author, me))
    // An earlier try, or an earlier run of the app, may have brought some of the files.
    this.#drop(all.flatMap(({ attachments }) => attachments.map(({ fileId }) => fileId)))
    if (!open) {
      // The app may have ended before the answer came.
      if (wasSent(this.parts.workbench, this.parts.id, this.#text(), all)) this.#clear()
      return
    }
    const before = new Set(open.before.map(({ id }) => id))
    const own = all.filter(({ id }) => !before.has(id))
    const isIt = ({ attachments, text }: ResultComment) =>
      text === open.text && attachments.length === open.fileIds.length
    if (!own.some(isIt)) return
    this.parts.acts.forgive()
    this.#posted(open)
  }

  #postResultComment = async () => {
    const { id, keys = requestKeys, onPosted, readNew, shownRevision, workbench } = this.parts
    await this.#forgotten
    if (this.#open) {
      // What has arrived after all doesn't go once more with what was added since.
      await readNew()
      this.#findOpen()
      if (!canPost(this.draft.snapshot().draft, this.snapshot().reply, this.uploads.snapshot().uploads))
        return
    }
    await peopleOf(workbench).readNamed(this.draft.snapshot().draft)
    const { reply } = this.snapshot()
    const fileIds = this.uploads.snapshot().uploads.flatMap((upload) => upload.id ?? [])
    const mentions = withAuthor(this.draft.recipients(), reply, this.#people())
    const content = {
      ...(fileIds.length > 0 && { fileIds }),
      text: this.#text(),
      ...(reply && { targetId: reply.id }),
      mentions,
    }
    if (!(await mayReach(mentions))) return
    // A new version of the result doesn't make it another comment.
    const before = this.#seen
    const request = await keys.begin(this.#what(), content)
    const sent = { text: content.text, fileIds, request }
    const comment = { ...content, id, viewedRevision: shownRevision(), requestId: request.key }
    markSent(workbench, id, before)
    try {
      const posted = await workbench.api.results.postComment(comment)
      this.#posted(sent)
      onPosted(posted, mentions)
    } catch (error) {
      if (!isUncertain(error as { status?: number })) {
        request.settle()
        throw error
      }
      this.#open = { ...sent, before }
      // It may have been seen during the wait.
      this.#findOpen()
      if (this.#open) throw error
    }
  }

  #posted({ fileIds, request, text }: Omit<OpenPost, 'before'>) {
    request.settle()
    this.#open = undefined
    this.#drop(fileIds)
    // Somebody who has gone on writing keeps that.
    if (this.#text() === text) this.#clear()
  }

  #clear() {
    const left = writtenSince(this.parts.workbench, this.parts.id, this.draft.snapshot().draft)
    this.draft.show(left)
    this.answer(left?.target)
  }

  #drop(fileIds: readonly string[]) {
    for (const { id, key } of this.uploads.snapshot().uploads)
      if (id !== undefined && fileIds.includes(id)) this.uploads.remove(key)
  }

  #what(): OnceOnly {
    const { id, workbench } = this.parts
    return [workbench.signIn.me, 'result-comment', workbench.conv, id]
  }

  #text = () =>
    withQuote(peopleOf(this.parts.workbench).forOthers(this.draft.snapshot().draft), this.snapshot().reply)

  #people = () => peopleOf(this.parts.workbench).snapshot().members

  #keep = () => {
    const notes = keptNotesOf(this.parts.workbench)
    const { draft, mentions } = this.draft.snapshot()
    const target = this.snapshot().reply
    // The same words, written anew, are another comment.
    if (!draft && notes.get(this.parts.id)?.draft)
      this.#forgotten = (this.parts.keys ?? requestKeys).forget(this.#what())
    if (draft || target) notes.keep(this.parts.id, { draft, mentions, ...(target && { target }) })
    else notes.drop(this.parts.id)
  }
}

/** Whether there is something to say, all of its files are there, and it isn't too long. */
export function canPost(draft: string, reply: ReplyTarget | undefined, uploads: readonly { id?: string }[]) {
  const text = withQuote(draft, reply)
  const hasContent = text !== '' || uploads.length > 0
  return hasContent && uploads.every(({ id }) => id) && countCodePoints(text) <= resultTextMaxChars
}

import { errorMessage } from '#relay/errors.ts'
import { aiConsentAccepted } from '#shared/account/aiConsent.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { resultTextMaxChars } from '#shared/results/limits.ts'
import { Store } from '#shared/Store.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import { followNote, keptNotesOf, markSent, wasSent, writtenSince } from '../../discussion/KeptNotes.ts'
import { MentionDraft } from '../../discussion/MentionDraft.ts'
import { mayReach } from '../../discussion/mayReach.ts'
import { isSame, type ReplyTarget, withAuthor, withQuote } from '../../discussion/replyTarget.ts'
import { keepAttachments } from '../../files/keptAttachments.ts'
import { peopleOf } from '../../people/People.ts'
import type { ResultComment } from '../../records/comment.ts'
import type { WorkbenchTask } from '../../records/task.ts'
import { workbenchTr } from '../../texts/workbenchTr.ts'
import { perWorkbench, type Workbench } from '../../Workbench.ts'
import { StagedAttachments } from '../parts/StagedAttachments.ts'
import { tasksOf } from '../Tasks.ts'
import type { TaskOrder } from '../TaskWriting.ts'
import { taskLegs } from '../taskLegs.ts'

interface View {
  /** The form is open; else one line stands for it. */
  isOpen: boolean
  reply: ReplyTarget | undefined
  isSending: boolean
  /** What is wrong with the files. */
  problem: string
}

/** Nobody knows whether it has arrived. */
interface OpenNote {
  order: Extract<TaskOrder, { op: 'annotate' }>
  reply: ReplyTarget | undefined
  /** What had been said before. */
  before: readonly ResultComment[]
}

const defaultTarget = ({ assignmentId, completionId, done }: WorkbenchTask) =>
  assignmentId ?? (done ? completionId : undefined)

/** The note that somebody is writing to a task. Its words and files outlive the page. */
export class TaskNote extends Store<View> {
  readonly draft: MentionDraft
  readonly files: StagedAttachments
  #seen: readonly ResultComment[] = []
  #unsure: OpenNote | undefined
  #isShown = false

  constructor(
    private readonly workbench: Workbench,
    private readonly id: string,
  ) {
    const kept = keptNotesOf(workbench).get(id)
    super({ isOpen: false, reply: kept?.target, isSending: false, problem: '' })
    this.draft = new MentionDraft(this.#people, kept)
    this.draft.subscribe(this.#keep)
    this.files = new StagedAttachments({
      files: workbench.files,
      tell: (problem) => this.change({ problem }),
    })
    void keepAttachments(workbench, id, this.files).then(() => this.look(this.#seen))
  }

  /** While its task is open. */
  follow = () => {
    this.#isShown = true
    const stop = followNote(this.workbench, this.id, {
      draft: this.draft,
      reply: () => this.snapshot().reply,
      showReply: (reply) => this.change({ reply }),
      isSending: () => this.snapshot().isSending,
    })
    return () => {
      this.#isShown = false
      stop()
    }
  }

  open = () => this.change({ isOpen: true })

  collapse = () => {
    this.draft.closePicker()
    this.change({ isOpen: false })
  }

  answer = (reply: ReplyTarget | undefined) => {
    this.change({ reply, ...(reply && { isOpen: true }) })
    this.#keep()
  }

  /** Whether something is left of it that hasn't gone out. */
  isUnderWay = () => this.snapshot().isSending || this.files.snapshot().staged.length > 0

  /** Sends the files, then the note once nothing else is being done; whether it has arrived. */
  send = async (): Promise<boolean> => {
    if (!canSend(this.draft.snapshot().draft, this.snapshot(), this.files.snapshot())) return false
    this.change({ isSending: true, problem: '' })
    const tasks = tasksOf(this.workbench)
    const tellFailure = tasks.failureTeller(tasks.find(this.id)?.text)
    const isSent = await this.#deliver(tellFailure).catch((error: unknown) => {
      const problem = errorMessage(error) || workbenchTr('操作失败，请稍后重试。')
      this.change({ problem })
      if (!this.#isShown) tellFailure(problem)
      return false
    })
    if (isSent) this.#clear()
    this.change({ isSending: false })
    if (!isSent) this.look(this.#seen)
    return isSent
  }

  /** A note whose answer was lost may turn up in the discussion. */
  look = (replies: readonly ResultComment[]) => {
    this.#seen = replies
    const me = this.#people().find(({ self }) => self)
    if (!me || this.snapshot().isSending) return
    const own = replies.filter(({ author }) => isSame(author, me))
    this.files.arrived(own.flatMap(({ attachments }) => attachments.map(({ fileId }) => fileId)))
    if (!this.#unsure) {
      // The app may have ended before the answer came.
      if (wasSent(this.workbench, this.id, this.#text(), own)) this.#clear()
      return
    }
    const { before, order } = this.#unsure
    const known = new Set(before.map(({ id }) => id))
    const isIt = ({ attachments, id, text }: ResultComment) =>
      text === order.text && attachments.length === (order.fileIds?.length ?? 0) && !known.has(id)
    if (!own.some(isIt)) return
    this.#unsure = undefined
    tasksOf(this.workbench).settle(order)
    // Somebody who has gone on writing keeps that.
    if (this.#text() === order.text) this.#clear()
  }

  #text = () =>
    withQuote(peopleOf(this.workbench).forOthers(this.draft.snapshot().draft), this.snapshot().reply)

  async #deliver(tellFailure: (error: string) => void) {
    if (!aiConsentAccepted() && !(await this.#mayGo())) return false
    return this.#write(await this.#upload(), tellFailure)
  }

  /** An AI colleague reads what names them, and all that is said to their task. */
  async #mayGo() {
    await peopleOf(this.workbench).readNamed(this.#text())
    const task = tasksOf(this.workbench).find(this.id)
    const workers = task ? taskLegs(task).filter(({ done }) => !done) : []
    return mayReach([...this.#recipients(), ...workers.map(({ assignee }) => assignee)])
  }

  #recipients = () => withAuthor(this.draft.recipients(), this.snapshot().reply, this.#people())

  #upload = () => (this.files.snapshot().staged.length > 0 ? this.files.upload() : Promise.resolve([]))

  #write = (fileIds: readonly string[], tellFailure: (error: string) => void) => {
    const { reply } = this.snapshot()
    const tasks = tasksOf(this.workbench)
    const mayHaveChanged = tasks.snapshot().isBusy
    return tasks.run(async () => {
      // In another space by now, nobody else knows it.
      const known = mayHaveChanged || !tasks.find(this.id) ? await tasks.read(this.id) : undefined
      const task = known ?? tasks.find(this.id)
      if (!task) throw new Error(workbenchTr('这项任务已删除或不可见'))
      const text = this.#text()
      await peopleOf(this.workbench).readNamed(text)
      // Whoever has the task by now, the same words are still the same note.
      const last =
        this.#unsure?.order.text === text && this.#unsure.reply === reply ? this.#unsure : undefined
      const targetId = last ? last.order.targetId : (reply?.id ?? defaultTarget(task))
      const order = {
        op: 'annotate',
        id: this.id,
        revision: task.revision,
        text,
        mentions: this.#recipients(),
        ...(fileIds.length > 0 && { fileIds }),
        ...(targetId && { targetId }),
      } as const
      const before = last?.before ?? this.#seen
      this.#unsure = undefined
      markSent(this.workbench, this.id, before)
      try {
        await tasks.write(order)
      } catch (error) {
        if (isUncertain(error as { status?: number })) this.#unsure = { order, reply, before }
        throw error
      }
    }, tellFailure)
  }

  #clear() {
    this.files.settle()
    const left = writtenSince(this.workbench, this.id, this.draft.snapshot().draft)
    this.draft.show(left)
    this.answer(left?.target)
    this.change({ isOpen: false })
  }

  #people = () => peopleOf(this.workbench).snapshot().members

  #keep = () => {
    const notes = keptNotesOf(this.workbench)
    const { draft, mentions } = this.draft.snapshot()
    const target = this.snapshot().reply
    if (!draft && notes.get(this.id)?.draft) tasksOf(this.workbench).forget({ op: 'annotate', id: this.id })
    if (draft || target) notes.keep(this.id, { draft, mentions, ...(target && { target }) })
    else notes.drop(this.id)
  }
}

/** Whether there is something to say that isn't too long. */
export function canSend(
  draft: string,
  { isSending, reply }: Pick<View, 'isSending' | 'reply'>,
  { isPicking, staged }: ReturnType<StagedAttachments['snapshot']>,
) {
  const text = withQuote(draft, reply)
  const hasContent = text !== '' || staged.length > 0
  return !isSending && !isPicking && hasContent && countCodePoints(text) <= resultTextMaxChars
}

const notesUnderWay = perWorkbench(() => new Map<string, TaskNote>())

/** A note that is left with files, or on its way, is the same again when its task is opened anew. */
export const taskNote = (workbench: Workbench, id: string) =>
  notesUnderWay(workbench).get(id) ?? new TaskNote(workbench, id)

/** Whether somebody has the form of a note open. */
export const isWritingNote = (workbench: Workbench, id: string) =>
  notesUnderWay(workbench).get(id)?.snapshot().isOpen === true

/** While its task is open; the answer is called when that is left. */
export function holdNote(workbench: Workbench, id: string, note: TaskNote) {
  const notes = notesUnderWay(workbench)
  notes.set(id, note)
  const stop = note.follow()
  return () => {
    stop()
    if (!note.isUnderWay()) notes.delete(id)
  }
}

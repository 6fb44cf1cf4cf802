import { errorMessage } from '#relay/errors.ts'
import { aiConsentAccepted } from '#shared/account/aiConsent.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { Store } from '#shared/Store.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { keepWords, keptNotesOf, writtenSince } from '../discussion/KeptNotes.ts'
import { mayReach } from '../discussion/mayReach.ts'
import { keepAttachments } from '../files/keptAttachments.ts'
import { peopleOf } from '../people/People.ts'
import type { ParticipantRef } from '../records/fields.ts'
import type { WorkbenchTask } from '../records/task.ts'
import { navigationOf } from '../screen/Navigation.ts'
import { homeOf, spacesOf } from '../spaces/Spaces.ts'
import { workbenchTr } from '../texts/workbenchTr.ts'
import { perWorkbench, type Workbench } from '../Workbench.ts'
import { StagedAttachments } from './parts/StagedAttachments.ts'
import { tasksOf } from './Tasks.ts'
import type { TaskOrder } from './TaskWriting.ts'
import { taskLegs } from './taskLegs.ts'

export interface NewTaskChoice {
  /** It is done only once there is a result. */
  needsResult: boolean
  /** In the order in which they were chosen. */
  assignees: readonly ParticipantRef[]
}

interface View {
  text: string
  isSending: boolean
  /** Files wait to be sent again, with the same choice. */
  canRetry: boolean
}

const prefix = 'new task '
const keptAs = (space: string) => prefix + space
/** By which the id of a task is kept until the relay has answered who gets it. */
const givenAs = (space: string) => `given task ${space}`

/** A task of which nobody knows whether it was made. */
interface UnsureTask {
  text: string
  /** When the newest one was made that was there before, by the relay's clock. */
  after: number
  isGivenAway: boolean
}

/** The task that somebody is writing down for a space. Its words and files outlive the page. */
export class NewTask extends Store<View> {
  readonly files: StagedAttachments
  #last: NewTaskChoice = { needsResult: false, assignees: [] }
  #unsure: UnsureTask | undefined
  /** The app has ended before the relay had answered who gets this task. */
  #given: string | undefined
  /** Settles once those are back that an earlier run of the app has left. */
  readonly #hasFiles: Promise<void>

  constructor(
    private readonly workbench: Workbench,
    /** Empty for the default one. */
    readonly space = '',
  ) {
    const notes = keptNotesOf(workbench)
    const kept = notes.get(keptAs(space))
    const { draft: text = '', isGivenAway = false, sentAfter: after } = kept ?? {}
    super({ text, isSending: false, canRetry: false })
    // The app may have ended before the answer came.
    if (after !== undefined) this.#unsure = { text: text.trim(), after, isGivenAway }
    this.#given = notes.get(givenAs(space))?.draft
    this.files = new StagedAttachments({
      files: workbench.files,
      tell: (problem) => {
        this.change({ canRetry: false })
        tasksOf(workbench).tellError(problem)
      },
    })
    this.#hasFiles = keepAttachments(workbench, keptAs(space), this.files)
    void this.#hasFiles.then(this.#look)
  }

  protected override whileHeard() {
    const stops = [
      spacesOf(this.workbench).subscribe(this.#takeOver),
      tasksOf(this.workbench).open.subscribe(this.#look),
      keptNotesOf(this.workbench).subscribe(this.#follow),
    ]
    this.#follow()
    this.#takeOver()
    this.#look()
    return () => {
      for (const stop of stops) stop()
    }
  }

  /** A task whose answer was lost may turn up in the list: the same words next week are another one. */
  #look = () => {
    const unsure = this.#unsure
    const { isSending, text } = this.snapshot()
    if (isSending) return
    const tasks = tasksOf(this.workbench)
    const { rows } = tasks.open.snapshot()
    const given = rows.find(({ id }) => id === this.#given)
    if (given) {
      this.#given = undefined
      keepWords(this.workbench, givenAs(this.space), '')
      this.#tellIfNobodys(given)
    }
    const own = this.files.rows().map(({ id }) => id)
    const isOwn = ({ attachments }: WorkbenchTask) => attachments.some(({ fileId }) => own.includes(fileId))
    const made =
      unsure &&
      rows.find(
        // Without words, its files tell it from others.
        (task) => task.text === unsure.text && task.createdAt > unsure.after && (task.text || isOwn(task)),
      )
    this.files.arrived(rows.flatMap(({ attachments }) => attachments.map(({ fileId }) => fileId)))
    if (!made) return
    this.#unsure = undefined
    tasks.forget({ op: 'create', workbenchId: this.space })
    // Somebody who has gone on writing keeps that.
    if (text.trim() === unsure.text) {
      this.files.settle()
      this.type('')
    }
    tasks.tellError('')
    if (unsure.isGivenAway) this.#tellIfNobodys(made)
  }

  /** Those who were to do a task may not have got it. */
  #tellIfNobodys(task: WorkbenchTask) {
    if (taskLegs(task).length > 0) return
    // Files that come back and turn out as sent take back what was told before.
    void this.#hasFiles.then(() =>
      tasksOf(this.workbench).tellError(workbenchTr('任务已添加，但还没有指派。')),
    )
  }

  /** Another window of the app may have written on, or made the task. */
  #follow = () => {
    const text = keptNotesOf(this.workbench).get(keptAs(this.space))?.draft ?? ''
    const { isSending, text: shown } = this.snapshot()
    if (!isSending && text !== shown) this.change({ text, canRetry: false })
  }

  /** What was written for a space that is gone by now waits in the default one. */
  #takeOver = () => {
    const { isSending, text } = this.snapshot()
    if (this.space || isSending) return
    const kept = [...keptNotesOf(this.workbench).snapshot().drafts.keys()]
    const spaces = kept.flatMap((key) => (key.startsWith(prefix) ? key.slice(prefix.length) : []))
    const gone = [...new Set([...spaces, ...newTasksOf(this.workbench).keys()])]
      .filter((space) => homeOf(this.workbench, space) !== space)
      .map((space) => newTaskOf(this.workbench, space))
      .filter((task) => !task.snapshot().isSending)
    for (const task of gone) task.#follow()
    if (!gone.some((task) => task.snapshot().text || task.files.rows().length > 0)) return
    this.type([text, ...gone.map((task) => task.snapshot().text)].filter(Boolean).join('\n'))
    for (const task of gone) {
      this.files.takeOver(task.files)
      void task.#hasFiles.then(() => this.files.takeOver(task.files))
      task.type('')
    }
    tasksOf(this.workbench).tellError(workbenchTr('没写完的任务已移到这里。'))
  }

  /** Whoever changes the words chooses anew who gets the task. */
  type = (text: string) => {
    const { text: before } = this.snapshot()
    if (before && !text) {
      tasksOf(this.workbench).forget({ op: 'create', workbenchId: this.space })
      this.#unsure = undefined
    }
    this.change({ text, canRetry: false })
    keepWords(this.workbench, keptAs(this.space), text)
  }

  /** Tries again what has failed. Else the answer is whether the user has a choice to make for it. */
  submit = (): boolean => {
    if (!this.#canSend()) return false
    const { canRetry } = this.snapshot()
    if (canRetry) void this.create(this.#last)
    return !canRetry
  }

  create = async (choice: NewTaskChoice) => {
    if (!this.#canSend()) return
    this.#last = choice
    const { text } = this.snapshot()
    const told = peopleOf(this.workbench).forOthers(text)
    if (told !== text) this.type(told)
    this.change({ isSending: true, canRetry: false })
    const mayGo = aiConsentAccepted() || (await mayReach(choice.assignees))
    const isMade = mayGo && (await this.#send(choice))
    // After a no it may be for somebody else.
    const canRetry = mayGo && !isMade && this.files.snapshot().staged.length > 0
    this.change({ isSending: false, canRetry })
    this.#look()
  }

  /** Another window of the app may have written on since: then there is nothing to tell of these words. */
  #keepSent(sent?: { sentAfter: number; isGivenAway: boolean }) {
    const notes = keptNotesOf(this.workbench)
    const { text: draft } = this.snapshot()
    const key = keptAs(this.space)
    if ((notes.get(key)?.draft ?? '') !== draft) return
    if (sent) notes.keep(key, { draft, mentions: [], ...sent })
    else keepWords(this.workbench, key, draft)
  }

  #canSend() {
    const { isSending, text } = this.snapshot()
    const { isPicking, staged } = this.files.snapshot()
    return !isSending && !isPicking && (!isBlank(text) || staged.length > 0)
  }

  /** Whether there is a task now, be it given to those who were chosen or not. */
  async #send({ assignees, needsResult }: NewTaskChoice): Promise<boolean> {
    const tasks = tasksOf(this.workbench)
    const navigation = navigationOf(this.workbench)
    const { steps } = navigation
    const text = this.snapshot().text.trim()
    const { isLoaded, rows } = tasks.open.snapshot()
    const last = this.#unsure?.text === text ? this.#unsure : undefined
    const after = last?.after ?? Math.max(0, ...rows.map(({ createdAt }) => createdAt))
    const tellFailure = tasks.failureTeller(text)
    tasks.tellError('')
    let fileIds: string[]
    try {
      fileIds = await this.files.upload()
    } catch (error) {
      tellFailure(errorMessage(error) || workbenchTr('操作失败，请稍后重试。'))
      return false
    }
    let isMade = false
    await tasks.run(async () => {
      const space = homeOf(this.workbench, this.space)
      const order: TaskOrder = {
        op: 'create',
        text,
        ...(fileIds.length > 0 && { fileIds }),
        ...(needsResult && { expectedDeliverable: 'result' }),
        ...(space && { workbenchId: space }),
      }
      const canTell = last !== undefined || isLoaded
      const isGivenAway = assignees.length > 0
      if (canTell) this.#keepSent({ sentAfter: after, isGivenAway })
      const task = await tasks.write(order).catch((error: unknown) => {
        const isLost = isUncertain(error as { status?: number })
        if (canTell && isLost) this.#unsure = { text, after, isGivenAway }
        if (!isLost) this.#keepSent()
        throw error
      })
      isMade = true
      this.files.settle()
      this.type(writtenSince(this.workbench, keptAs(this.space), this.snapshot().text)?.draft ?? '')
      const [assignee] = assignees
      if (!task || !assignee) return
      const { id, revision } = task
      // The app may end before anybody has the task.
      keepWords(this.workbench, givenAs(this.space), id)
      await tasks
        .write({ op: 'assign', id, revision, assignee, ...(assignees.length > 1 && { assignees }) })
        .finally(() => keepWords(this.workbench, givenAs(this.space), ''))
      // Whoever has gone elsewhere meanwhile stays there.
      if (navigation.steps === steps) navigation.openTask(id)
    }, tellFailure)
    return isMade
  }
}

const newTasksOf = perWorkbench(() => new Map<string, NewTask>())

export function newTaskOf(workbench: Workbench, space: string): NewTask {
  const tasks = newTasksOf(workbench)
  const newTask = tasks.get(space) ?? new NewTask(workbench, space)
  tasks.set(space, newTask)
  return newTask
}

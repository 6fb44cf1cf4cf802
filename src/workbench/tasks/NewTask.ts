import { KeptForm } from '#im/data/KeptForm.ts'
import { errorMessage } from '#relay/errors.ts'
import { Store } from '#shared/Store.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { peopleOf } from '../people/People.ts'
import type { ParticipantRef } from '../records/fields.ts'
import { navigationOf } from '../screen/Navigation.ts'
import { openSpace, spacesOf } from '../spaces/Spaces.ts'
import { workbenchTr } from '../texts/workbenchTr.ts'
import { perWorkbench, type Workbench } from '../Workbench.ts'
import { StagedAttachments } from './parts/StagedAttachments.ts'
import { tasksOf } from './Tasks.ts'
import { parseTaskMentions } from './taskTexts.ts'

export interface NewTaskChoice {
  /** It is done only once there is a result. */
  needsResult: boolean
  /** In the order in which they were chosen. */
  assignees: readonly ParticipantRef[]
}

interface View {
  text: string
  /** What is being chosen in the dialog, while that is open. */
  choice: NewTaskChoice | undefined
  isSending: boolean
  /** Files wait to be sent again, with the same choice. */
  canRetry: boolean
}

/** The task that somebody is writing down for a space. It outlives its panel, and its words the page. */
export class NewTask extends Store<View> {
  readonly files: StagedAttachments
  readonly #kept: KeptForm
  #last: NewTaskChoice = { needsResult: false, assignees: [] }

  constructor(
    private readonly workbench: Workbench,
    /** Empty for the default one. */
    private readonly space = '',
  ) {
    const { conv, signIn, surroundings } = workbench
    const kept = new KeptForm(surroundings.keyValue, signIn.me, `task ${conv} ${space}`.trim())
    const { text } = kept.read()
    super({
      text: typeof text === 'string' ? text : '',
      choice: undefined,
      isSending: false,
      canRetry: false,
    })
    this.#kept = kept
    this.files = new StagedAttachments({
      files: workbench.files,
      tell: (problem) => {
        this.change({ canRetry: false })
        tasksOf(workbench).tellError(problem)
      },
    })
  }

  type = (text: string) => {
    this.change({ text })
    this.#kept.write({ text })
  }

  /** Asks how it is to be done, or tries again what has failed. */
  submit = () => {
    if (!this.#canSend()) return
    if (this.snapshot().canRetry) return void this.create(this.#last)
    const { members } = peopleOf(this.workbench).snapshot()
    const assignees = parseTaskMentions(this.snapshot().text, members).map(({ id, kind }) => ({ kind, id }))
    this.change({ choice: { needsResult: false, assignees } })
  }

  choose = (changes: Partial<NewTaskChoice>) => {
    const { choice } = this.snapshot()
    if (choice) this.change({ choice: { ...choice, ...changes } })
  }

  closeDialog = () => this.change({ choice: undefined })

  create = async (choice: NewTaskChoice) => {
    if (!this.#canSend()) return
    this.#last = choice
    this.change({ choice: undefined, isSending: true, canRetry: false })
    const isMade = await this.#send(choice)
    const canRetry = !isMade && this.files.snapshot().staged.length > 0
    this.change({ isSending: false, canRetry })
  }

  #canSend() {
    const { isSending, text } = this.snapshot()
    const { isPicking, staged } = this.files.snapshot()
    return !isSending && !isPicking && (!isBlank(text) || staged.length > 0)
  }

  /** Whether there is a task now, be it given to those who were chosen or not. */
  async #send({ assignees, needsResult }: NewTaskChoice): Promise<boolean> {
    const tasks = tasksOf(this.workbench)
    const text = this.snapshot().text.trim()
    tasks.tellError('')
    let fileIds: string[]
    try {
      fileIds = await this.files.upload()
    } catch (error) {
      tasks.tellError(errorMessage(error) || workbenchTr('操作失败，请稍后重试。'))
      return false
    }
    let isMade = false
    await tasks.run(async () => {
      const task = await tasks.write({
        op: 'create',
        text,
        ...(fileIds.length > 0 && { fileIds }),
        ...(needsResult && { expectedDeliverable: 'result' }),
        ...(this.space && { workbenchId: this.space }),
      })
      isMade = true
      this.files.clear()
      this.type('')
      const [assignee] = assignees
      if (!task || !assignee) return
      const { id, revision } = task
      await tasks.write({ op: 'assign', id, revision, assignee, ...(assignees.length > 1 && { assignees }) })
      if (openSpace(spacesOf(this.workbench).snapshot()) === this.space)
        navigationOf(this.workbench).openTask(id)
    })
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

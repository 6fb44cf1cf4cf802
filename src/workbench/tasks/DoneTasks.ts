import type { Clock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'
import { type Page, Pages } from '#shared/sync/Pages.ts'
import { firstCodePoints } from '#shared/text/codePoints.ts'
import type { TasksQuestion } from '../api/workbenchApi.ts'
import type { GroupRosterEntry } from '../people/groupRosterLoader.ts'
import type { ParticipantRef } from '../records/fields.ts'
import type { WorkbenchTask } from '../records/task.ts'
import { taskLegs } from './taskLegs.ts'

interface View {
  /** They are asked for once somebody wants to see them. */
  isOpen: boolean
  /** As it is typed. */
  search: string
  /** What the tasks on screen were searched for; empty for all of them. */
  filter: string
}

interface Parts {
  clock: Clock
  ask: (question: TasksQuestion) => Promise<Page<WorkbenchTask, string>>
  members: () => readonly GroupRosterEntry[]
}

const longestSearch = 200
const pauseMs = 200
/** Among so many of the newest those are looked for whose doers are meant. */
const membersSearched = 60

/** The tasks that are done, or those of them that somebody searches for. */
export class DoneTasks extends Store<View> {
  readonly list: Pages<WorkbenchTask>
  #cancelSearch = () => {}

  constructor(private readonly parts: Parts) {
    super({ isOpen: false, search: '', filter: '' })
    this.list = new Pages({ idOf: ({ id }) => id, fetch: (cursor) => this.#fetch(cursor) })
  }

  open = () => {
    if (this.snapshot().isOpen) return
    this.change({ isOpen: true })
    void this.list.refresh()
  }

  type = (typed: string) => this.change({ search: firstCodePoints(typed, longestSearch) })

  search = (typed: string) => {
    this.open()
    this.type(typed)
    this.#cancelSearch()
    const filter = this.snapshot().search.trim()
    if (filter) this.#cancelSearch = this.parts.clock.after(pauseMs, () => this.#apply(filter))
    else this.#apply('')
  }

  clearSearch = () => {
    if (this.snapshot().search || this.snapshot().filter) this.search('')
  }

  /** For another space. */
  restart = () => {
    this.#cancelSearch()
    this.change({ search: '', filter: '' })
    if (this.snapshot().isOpen) void this.list.restart()
  }

  reload = async () => {
    if (this.snapshot().isOpen) await this.list.reload()
  }

  #apply(filter: string) {
    if (filter === this.snapshot().filter) return
    this.change({ filter })
    void this.list.restart()
  }

  /** A search finds tasks by their words, and by those who did them. */
  async #fetch(cursor?: string) {
    const { filter: q } = this.snapshot()
    const question = { state: 'done', ...(q && { q }), ...(cursor && { cursor }) } as const
    const meant = q && !cursor ? this.#membersCalled(q) : []
    if (meant.length === 0) return this.parts.ask(question)
    const [page, recent] = await Promise.all([
      this.parts.ask(question),
      this.parts.ask({ state: 'done', limit: membersSearched }).catch(() => ({ rows: [] })),
    ])
    const known = new Set(page.rows.map(({ id }) => id))
    const theirs = recent.rows.filter(
      (task) => !known.has(task.id) && taskLegs(task).some(({ assignee }) => isAmong(meant, assignee)),
    )
    const rows = [...page.rows, ...theirs].sort((one, other) => other.createdAt - one.createdAt)
    return { ...page, rows }
  }

  #membersCalled(text: string) {
    const wanted = text.toLowerCase()
    return this.parts
      .members()
      .filter(({ name, subtitle }) => `${name}\n${subtitle}`.toLowerCase().includes(wanted))
  }
}

const isAmong = (members: readonly ParticipantRef[], { kind, id }: ParticipantRef) =>
  members.some((member) => member.kind === kind && member.id === id)

/*
 * Keeps the to-do list of each group chat and sends the user's changes to the relay. Loads and
 * changes go through one method, which numbers the requests and takes over the list that comes
 * with an answer, so an answer to an earlier request can't replace a later list. When the answer
 * to a change is lost, the list is loaded again and decides whether the change was made. News
 * about to-dos is passed on to the store of its group.
 */
import { tr } from '#i18n/locale.ts'
import type { Answer, Question } from '#relay/http/askRelay.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import { formatChatTime } from '#shared/im/chatTimes.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { filledText, finiteNumber, type GivenId, givenId, isRecord, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { FreshChanges, LateList } from '#shared/sync/late.ts'
import { outcomeWithinMs } from '#shared/sync/outcomeWithinMs.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import type { KeptForms } from '../keptForms.ts'
import type { Notice } from '../Notice.ts'
import type { News } from '../news/News.ts'
import { PerChat } from '../PerChat.ts'
import type { Surroundings } from '../surroundings.ts'

/** To be translated. */
export const repeatLabels = { '': '', daily: '每天', weekly: '每周', monthly: '每月' } as const
export type TodoRepeat = keyof typeof repeatLabels

export interface GroupTodo {
  id: GivenId
  text: string
  done: boolean
  byName: string
  byAgent: boolean
  doneByName: string
  /** 0 for none. */
  dueAt: number
  /** When the group was last reminded of it. */
  firedAt: number
  repeat: TodoRepeat
  /** Accounts, "agent:" and the id for AI colleagues. */
  remind: readonly string[]
}

/**
 * A new to-do has no id until the relay has it, so these four fields are what it is recognised by
 * in the list.
 */
export interface NewTodo extends Pick<GroupTodo, 'dueAt' | 'remind' | 'repeat' | 'text'> {}

interface TodosView {
  rows: readonly GroupTodo[]
  isLoaded: boolean
}

/**
 * Returns undefined for an entry without a usable id, since changes and comparisons go by it.
 * Other fields fall back to empty values, and an unknown repeat counts as none.
 */
function readTodo(value: unknown): GroupTodo | undefined {
  const id = isRecord(value) ? givenId(value.id) : undefined
  if (!isRecord(value) || id === undefined) return undefined
  const { repeat, remind } = value
  return {
    id,
    text: filledText(value.text) ?? '',
    done: value.done === true,
    byName: givenName(value.byName) ?? '',
    byAgent: value.byAgent === true,
    doneByName: givenName(value.doneByName) ?? '',
    dueAt: finiteNumber(value.dueAt) ?? 0,
    firedAt: finiteNumber(value.firedAt) ?? 0,
    repeat: repeat === 'daily' || repeat === 'weekly' || repeat === 'monthly' ? repeat : '',
    remind: readRows(remind, filledText),
  }
}

/**
 * A to-do without a due time is late only once a reminder has fired; one that is done is never
 * late.
 */
export const isTodoLate = ({ done, dueAt, firedAt }: GroupTodo, now: number) =>
  !done && ((dueAt > 0 && dueAt <= now) || firedAt > 0)

export const formatDueTime = (at: number, now: number) => formatChatTime(at, false, now)

/** One that is done by now was another one. */
const isAskedFor = ({ done, dueAt, remind, repeat, text }: GroupTodo, todo: NewTodo) =>
  !done &&
  text === todo.text &&
  dueAt === todo.dueAt &&
  repeat === todo.repeat &&
  sameJson(remind, todo.remind)

/** What has changed from one list to the next, for lists that may be older. */
function changesBetween(before: readonly GroupTodo[], after: readonly GroupTodo[]) {
  const isIn = (rows: readonly GroupTodo[]) => (row: GroupTodo) => rows.some(({ id }) => id === row.id)
  const gone = before.filter((row) => !isIn(after)(row))
  const changed = after.filter((row) => !before.some((known) => sameJson(known, row)))
  // From A, B to B', C, A is gone and B' and C are changed. Applied to A, B, D this gives B', D,
  // C: rows the change says nothing of stay, and new ones go to the end.
  return (rows: readonly GroupTodo[]) => [
    ...rows.filter((row) => !isIn(gone)(row)).map((row) => changed.find(({ id }) => id === row.id) ?? row),
    ...changed.filter((row) => !isIn(rows)(row)),
  ]
}

interface Parts {
  forms: KeptForms
  news: Pick<News, 'miss' | 'on'>
  notice: Pick<Notice, 'showImNotice'>
  signIn: Asker
  surroundings: Pick<Surroundings, 'clock'>
}

/** What a group has to do. */
export class GroupTodos extends Store<TodosView> {
  #asked = 0
  /** Which request the list is from: an earlier one doesn't change it any more. */
  #shown = 0
  readonly #fresh: FreshChanges<readonly GroupTodo[]>
  readonly news: LateList

  constructor(
    readonly conv: string,
    private readonly parts: Parts,
  ) {
    super({ rows: [], isLoaded: false })
    const { clock } = parts.surroundings
    this.#fresh = new FreshChanges(clock, this.loadGroupTodos)
    this.news = new LateList(clock, this.loadGroupTodos, () => this.snapshot().rows)
  }

  /**
   * Takes no argument, so a caller that passes one can't set the timeout by accident.
   */
  loadGroupTodos = () => this.#load()

  async #load(timeoutMs?: number) {
    const path = `/app/im/todos?${new URLSearchParams({ conv: this.conv })}`
    const reply = await this.#ask('GET', path, { timeoutMs })
    if (isUncertain(reply)) this.parts.news.miss('todos', this.conv)
    return reply
  }

  /** The answer may get lost, or the app end before it: what the group has by then isn't added again. */
  add = async (todo: NewTodo): Promise<string | undefined> => {
    const { forms } = this.parts
    const form = `todo asked ${this.conv}`
    const text = JSON.stringify(todo)
    const last = forms.get(form)
    const isRepeated = last?.text === text
    // A list must be there before the ids are noted. Otherwise an old to-do with the same content
    // would look like the one just added.
    if (isRepeated || !this.snapshot().isLoaded) {
      const reply = await this.loadGroupTodos()
      if (!reply?.ok) return this.#tell(reply)
    }
    const alike = () => this.snapshot().rows.flatMap((row) => (isAskedFor(row, todo) ? row.id : []))
    // A repeated request keeps the ids noted at the first try. If 4 was alike then and the list
    // now has 4 and 9, 9 is the one that was asked for and nothing is sent.
    const before = isRepeated ? readRows(last.before, givenId) : alike()
    const isThere = () => alike().some((id) => !before.includes(id))
    if (!isThere()) {
      // Kept before the request goes out, so that it is still known if the app ends meanwhile.
      // After an error it stays, and the same to-do is looked for first next time.
      forms.keep(form, { text, before })
      const { remind, ...fields } = todo
      const error = await this.#change('', { ...fields, remind: remind.join(',') }, isThere)
      if (error !== undefined) return error
    }
    forms.drop(form)
    return undefined
  }

  /**
   * A row that has vanished counts as not changed, whichever way it was to be set.
   */
  setDone = (id: GivenId, done: boolean) =>
    this.#change('/done', { id, done }, () => this.#find(id)?.done === done)

  remove = (id: GivenId) => this.#change('/delete', { id }, () => !this.#find(id))

  #find = (id: GivenId) => this.snapshot().rows.find((row) => row.id === id)

  /** A change may be made though its answer got lost: the list tells. The answer is why it failed. */
  async #change(path: string, body: object, isMade: () => boolean) {
    const reply = await this.#ask('POST', `/app/im/todos${path}`, { body: { conv: this.conv, ...body } })
    const isLost = isUncertain(reply)
    if (isLost) this.#fresh.forget()
    // The order matters: isMade reads the list in the snapshot, so it is asked only after the
    // reload has succeeded. If that fails too, the error of the change itself is told.
    return isLost && (await this.#load(outcomeWithinMs))?.ok && isMade() ? undefined : this.#tell(reply)
  }

  /** The answer is why it failed. */
  #tell(reply: Answer | undefined): string | undefined {
    if (!reply || reply.ok) return undefined
    const error = reply.error || tr('操作失败')
    this.parts.notice.showImNotice(error)
    return error
  }

  async #ask(method: string, path: string, question: Question) {
    const turn = ++this.#asked
    const reply = await this.parts.signIn.ask(method, path, question)
    const todos = reply?.ok?.todos
    // If request 2 is answered before request 1, the list of 1 is left aside, though its caller
    // still gets the reply. An answer without a list changes nothing either.
    if (turn < this.#shown || !Array.isArray(todos)) return reply
    this.#shown = turn
    // Read after the wait, so that the differences are taken from the list shown now and not from
    // the one at the time of asking.
    const known = this.snapshot().rows
    const told = readRows(todos, readTodo)
    // A loaded list may be older than a change just made, so recent changes are laid over it. The
    // list that answers a change is taken as it is, and its differences are remembered for later
    // loads.
    const rows = method === 'GET' ? this.#fresh.over(told) : told
    if (method !== 'GET') this.#fresh.add(changesBetween(known, told))
    // Equal rows keep the old array, so whoever compares by identity sees no change.
    this.change({ rows: sameJson(rows, known) ? known : rows, isLoaded: true })
    return reply
  }
}

/** The to-dos of each group. */
export class Todos {
  readonly #todos: PerChat<GroupTodos>

  constructor(parts: Parts) {
    this.#todos = new PerChat((conv) => new GroupTodos(conv, parts))
    // News without a chat, or about one that isn't a group, is passed over before a store is asked
    // for.
    parts.news.on('todos', (conv, isEvent) => conv && isGroupChat(conv) && this.of(conv).news.hear(isEvent))
  }

  of = (conv: string) => this.#todos.of(conv)
}

import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { peopleOf } from '../people/People.ts'
import type { SaverKey } from '../records/fields.ts'
import type { WorkbenchResult } from '../records/result.ts'
import { isTaskId } from '../records/task.ts'
import { discussionPresenceOf } from '../results/detail/discussionColleagues.ts'
import { resultsOf } from '../results/Results.ts'
import { navigationOf } from '../screen/Navigation.ts'
import { spacesOf } from '../spaces/Spaces.ts'
import { tasksOf } from '../tasks/Tasks.ts'
import { perWorkbench, type Workbench } from '../Workbench.ts'
import { hasDiscussedWorkEndedWell, hasWorkEndedWell } from './hasWorkEndedWell.ts'
import { type LiveStageItem, liveStageItems } from './liveStageItems.ts'
import { liveTasksOf } from './liveTasks.ts'

interface LiveStageView {
  /** What somebody works on now. */
  current: readonly LiveStageItem[]
  /** Where work has ended lately, the newest first. */
  finished: readonly LiveStageItem[]
}

const mostFinished = 3

/** The cards of the open space on which somebody works, and the last ones on which somebody did. */
class LiveCards extends Store<LiveStageView> {
  #space: string | undefined
  /** Results that are worked on, be they in the list or not: a search mustn't take their cards away. */
  readonly #worked = new Map<string, WorkbenchResult>()
  /** Which of them were read because the list hasn't got them, and for which state of work. */
  #read: { active: unknown; ids: string } = { active: undefined, ids: '' }
  /** Where work has ended; how, the relay is being asked. Their cards stay until it answers. */
  readonly #ending = new Map<string, LiveStageItem>()
  #discussed: string | undefined
  #isKnown = false

  constructor(private readonly workbench: Workbench) {
    super({ current: [], finished: [] })
  }

  protected override whileHeard() {
    const { workbench } = this
    const spaces = spacesOf(workbench)
    const stops = [
      spaces.subscribe(() => {
        // What the others still say of the space that was left would end here, so they go first.
        if (spaces.snapshot().activeId !== this.#space) queueMicrotask(this.#enterSpace)
      }),
      peopleOf(workbench).subscribe(this.#look),
      resultsOf(workbench).subscribe(this.#look),
      discussionPresenceOf(workbench).subscribe(this.#look),
      liveTasksOf(workbench).subscribe(this.#look),
      // They tell of their work as long as somebody listens.
      tasksOf(workbench).subscribe(() => {}),
    ]
    this.#enterSpace()
    return () => {
      for (const stop of stops) stop()
      this.#space = undefined
      this.#forget()
    }
  }

  openItemDetail = ({ entityType, id }: LiveStageItem) => {
    const navigation = navigationOf(this.workbench)
    if (entityType === 'task') return navigation.openTask(id)
    const held = this.#worked.get(id)
    if (held) navigation.openResult(held)
    else void navigation.openResultById(id)
  }

  dismissFinished = (key: string) =>
    this.change({ finished: this.snapshot().finished.filter((item) => item.key !== key) })

  /** Leads to what somebody works on; false when that is nothing. */
  focusWorkingMember = (saver: SaverKey): boolean => {
    const isTheirs = ({ executors }: LiveStageItem) => executors.some(({ saverKey }) => saverKey === saver)
    const item = this.snapshot().current.find(isTheirs)
    if (item) navigationOf(this.workbench).highlight(item.cardId)
    return item !== undefined
  }

  #enterSpace = () => {
    const { activeId } = spacesOf(this.workbench).snapshot()
    if (activeId === this.#space) return
    this.#space = activeId
    this.#forget()
    this.#look()
  }

  #forget() {
    this.#worked.clear()
    this.#ending.clear()
    this.#read = { active: undefined, ids: '' }
    this.change({ current: [], finished: [] })
  }

  #look = () => {
    const { workbench } = this
    if (spacesOf(workbench).snapshot().activeId !== this.#space) return
    const { bySaver, focus } = peopleOf(workbench).snapshot()
    const { liveTasks } = liveTasksOf(workbench).snapshot()
    const presence = discussionPresenceOf(workbench).snapshot()
    // Whoever was put out of the group sees its work no more, which hasn't ended by that.
    const wasKnown = this.#isKnown
    this.#isKnown = focus.isKnown
    if (wasKnown && !focus.isKnown) this.#forget()
    this.#followResults(focus.activeResultMap)
    const listed = resultsOf(workbench).snapshot().results
    const results = [...listed, ...this.#worked.values()]
    const live = liveStageItems({ liveTasks, results, focus, presence, bySaver })
    const liveKeys = new Set(live.map(({ key }) => key))
    for (const key of liveKeys) this.#ending.delete(key)

    const before = this.snapshot()
    const ended = before.current.filter(({ key }) => !liveKeys.has(key) && !this.#ending.has(key))
    // Whoever leaves a discussion hears no more of its work: that hasn't ended.
    const left = this.#discussed === presence.resultId ? undefined : this.#discussed
    this.#discussed = presence.resultId
    for (const item of ended) if (item.id !== left) void this.#end(item)
    this.#show(live, [])
  }

  #show(live: readonly LiveStageItem[], ended: readonly LiveStageItem[]) {
    const before = this.snapshot()
    const known = new Map(before.current.map((item) => [item.key, item]))
    const current = [...live, ...this.#ending.values()].map((item) => {
      const former = known.get(item.key)
      return sameJson(former, item) ? former! : item
    })
    const finishedAt = this.workbench.surroundings.clock.now()
    const taken = new Set([...current, ...ended].map(({ key }) => key))
    const finished = [
      ...ended.map((item) => ({ ...item, finishedAt })),
      ...before.finished.filter(({ key }) => !taken.has(key)),
    ].slice(0, mostFinished)
    this.change({
      current: sameItems(before.current, current) ? before.current : current,
      finished: sameItems(before.finished, finished) ? before.finished : finished,
    })
  }

  /** A colleague also stops when it has a question, waits for approval or has failed. */
  async #end(item: LiveStageItem) {
    this.#ending.set(item.key, item)
    const isFinished = await this.#isFinished(item).catch(() => false)
    if (this.#ending.get(item.key) !== item) return
    this.#ending.delete(item.key)
    const live = this.snapshot().current.filter(({ key }) => key !== item.key && !this.#ending.has(key))
    this.#show(live, isFinished ? [item] : [])
  }

  async #isFinished({ entityType, executors, id }: LiveStageItem) {
    const { results, workbench } = this.workbench.api
    const { get, replies } = workbench
    const savers = executors.map(({ saverKey }) => saverKey)
    if (entityType === 'result')
      return hasDiscussedWorkEndedWell((await results.comments(id, {})).comments, savers)
    const task = await get(id)
    return task !== undefined && hasWorkEndedWell(task, savers, async () => (await replies(id)).comments)
  }

  #followResults(active: ReadonlyMap<string, unknown>) {
    const { results, status } = resultsOf(this.workbench).snapshot()
    for (const id of this.#worked.keys()) if (!active.has(id)) this.#worked.delete(id)
    const listed = new Set<string>()
    for (const result of results) {
      listed.add(result.id)
      if (active.has(result.id)) this.#worked.set(result.id, result)
    }
    if (status === 'initial') return
    const missing = [...active.keys()].filter((id) => !isTaskId(id) && !listed.has(id))
    const ids = missing.sort().join()
    if (active === this.#read.active && ids === this.#read.ids) return
    this.#read = { active, ids }
    for (const id of missing) void this.#readResult(id)
  }

  async #readResult(id: string) {
    const { active } = this.#read
    const result = await resultsOf(this.workbench)
      .readNewest(id)
      .catch(() => undefined)
    if (!result || active !== this.#read.active) return
    if (this.#worked.get(id)?.revision === result.revision) return
    this.#worked.set(id, result)
    this.#look()
  }
}

const sameItems = (one: readonly LiveStageItem[], other: readonly LiveStageItem[]) =>
  one.length === other.length && one.every((item, at) => item === other[at])

export const liveStageOf = perWorkbench((workbench) => new LiveCards(workbench))

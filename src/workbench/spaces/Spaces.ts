import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { FreshChanges } from '#shared/sync/late.ts'
import { lateWord } from '#ui/layers/lateWord.ts'
import type { SpaceOp, WorkbenchSpace } from '../records/space.ts'
import { workbenchTr } from '../texts/workbenchTr.ts'
import { perWorkbench, type Workbench } from '../Workbench.ts'

export interface SpacesView {
  /** Whether the relay knows spaces; without them no request names one. */
  isUsable: boolean
  /** The group's spaces, in their order; empty until the relay has told. */
  spaces: readonly WorkbenchSpace[]
  /** The one that is open; empty for the default one. */
  activeId: string
}

const supportedKey = 'pemberlo:wb-spaces-supported'
const activeKey = (conv: string) => `pemberlo:wb-space:${conv}`
const isUnknownToRelay = (error: unknown) =>
  error instanceof Error && 'status' in error && (error.status === 404 || error.status === 501)

/** The parts that a group has made of its workbench, and which of them is open. */
export class Spaces extends Store<SpacesView> {
  /** Answers that were asked for before a change, or before a newer answer, are too old. */
  #asked = 0
  #taken = 0
  /** What has failed last, though the relay may have done it, and the spaces that were there before. */
  #lost: { op: SpaceOp; before: ReadonlySet<string> } | undefined
  /** Which one the user has deleted: nobody needs to tell them. */
  #deleted: string | undefined
  readonly #fresh: FreshChanges<readonly WorkbenchSpace[]>

  constructor(private readonly workbench: Workbench) {
    const { clock, keyValue } = workbench.surroundings
    super({
      isUsable: keyValue.get(supportedKey) === '1',
      spaces: [],
      activeId: keyValue.get(activeKey(workbench.conv)) ?? '',
    })
    this.#fresh = new FreshChanges(clock, () => this.refresh())
  }

  protected override whileHeard() {
    void this.refresh()
    return this.workbench.news.on(() => void this.refresh())
  }

  refresh = async () => {
    const number = ++this.#asked
    try {
      const spaces = await this.workbench.api.workbench.spaces()
      if (spaces) this.#take(this.#fresh.over(spaces), number)
    } catch (error) {
      if (!isUnknownToRelay(error) || number < this.#taken) return
      this.workbench.surroundings.keyValue.remove(supportedKey)
      this.change({ isUsable: false, spaces: [] })
    }
  }

  choose = (id: string) => {
    this.workbench.surroundings.keyValue.set(activeKey(this.workbench.conv), id)
    this.change({ activeId: id })
  }

  /** Chooses one of which the relay has told elsewhere: it does know spaces. */
  enter = (id: string) => {
    this.change({ isUsable: true })
    this.choose(id)
  }

  /** Makes, renames or deletes one; gives the new one. It fails with a text for the user. */
  write = async (op: SpaceOp): Promise<WorkbenchSpace | undefined> => {
    if (op.op === 'delete') this.#deleted = op.id
    const last = sameJson(this.#lost?.op, op) ? this.#lost : undefined
    const found = last && (await this.#wasDone(op, last.before))
    this.#lost = undefined
    if (found) return found
    const before = last?.before ?? new Set(this.snapshot().spaces.map(({ id }) => id))
    try {
      const { workbench, workbenches } = await this.workbench.api.workbench.writeSpace(op)
      this.#fresh.add((spaces) => withChange(spaces, op, workbench))
      const number = ++this.#asked
      if (workbenches) this.#take(workbenches, number)
      else void this.refresh()
      return workbench
    } catch (error) {
      // The answer may have got lost after the relay had done it.
      const isDone = await this.#wasDone(op, before)
      if (isDone !== undefined) return isDone
      this.#lost = { op, before }
      throw error
    }
  }

  /** Looks whether a change is there whose answer didn't come; gives the space that it was about. */
  async #wasDone(op: SpaceOp, before: ReadonlySet<string>): Promise<WorkbenchSpace | undefined> {
    const number = ++this.#asked
    const spaces = await this.workbench.api.workbench.spaces().catch(() => undefined)
    if (!spaces) return undefined
    const former = this.snapshot().spaces
    this.#take(this.#fresh.over(spaces), number)
    if (op.op === 'delete') {
      const isGone = !spaces.some(({ id }) => id === op.id)
      return isGone ? former.find(({ id }) => id === op.id) : undefined
    }
    return spaces.find(({ id, name, icon }) => {
      const isMeant = op.op === 'create' ? !before.has(id) : id === op.id
      return isMeant && name === op.name && icon === op.icon
    })
  }

  #take(spaces: readonly WorkbenchSpace[], number: number) {
    if (number < this.#taken) return
    this.#taken = number
    this.workbench.surroundings.keyValue.set(supportedKey, '1')
    const { activeId, spaces: before } = this.snapshot()
    this.change({ isUsable: true, spaces })
    if (!activeId || spaces.some(({ id }) => id === activeId)) return
    this.choose('')
    const { name } = before.find(({ id }) => id === activeId) ?? {}
    if (activeId !== this.#deleted) lateWord(name)(workbenchTr('工作台已被删除'))
  }
}

function withChange(spaces: readonly WorkbenchSpace[], op: SpaceOp, made: WorkbenchSpace | undefined) {
  if (op.op === 'delete') return spaces.filter(({ id }) => id !== op.id)
  if (op.op === 'create') return made && spaces.every(({ id }) => id !== made.id) ? [...spaces, made] : spaces
  const { icon, id, name } = op
  return spaces.map((space) => (space.id === id ? { ...space, icon, name } : space))
}

export const spacesOf = perWorkbench((workbench) => new Spaces(workbench))

/** The space that is open; the default one, which has an empty id, also where there are no spaces. */
export const openSpace = ({ activeId, isUsable }: Pick<SpacesView, 'activeId' | 'isUsable'>) =>
  isUsable ? activeId : ''

/** What a request about the open space adds: its id, also the empty one; nothing where there are no spaces. */
export function spaceScope(workbench: Workbench): { workbenchId?: string } {
  const { activeId, isUsable } = spacesOf(workbench).snapshot()
  return isUsable ? { workbenchId: activeId } : {}
}

/** Where something new goes that was begun in a space: to the default one, once that is gone. */
export function homeOf(workbench: Workbench, id: string): string {
  const { activeId, spaces } = spacesOf(workbench).snapshot()
  const isThere = id === activeId || spaces.length === 0 || spaces.some((space) => space.id === id)
  return isThere ? id : ''
}

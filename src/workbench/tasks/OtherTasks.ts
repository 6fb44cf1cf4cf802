import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { WorkbenchTask } from '../records/task.ts'

interface View {
  tasks: ReadonlyMap<string, WorkbenchTask>
}

/** Tasks that no loaded list has, though somebody has them open or is at work on them. */
export class OtherTasks extends Store<View> {
  /** Those that the relay was asked for, be there an answer or not. */
  readonly #asked = new Set<string>()

  constructor(private readonly get: (id: string) => Promise<WorkbenchTask | undefined>) {
    super({ tasks: new Map() })
  }

  /** Holds these and no others. What was `seen` last of them counts until the relay has answered. */
  hold = (ids: ReadonlySet<string>, seen: readonly WorkbenchTask[]) => {
    const before = this.snapshot().tasks
    const tasks = new Map([...before].filter(([id]) => ids.has(id)))
    for (const id of this.#asked) if (!ids.has(id)) this.#asked.delete(id)
    const missing = [...ids].filter((id) => !tasks.has(id) && !this.#asked.has(id))
    for (const id of missing) {
      this.#asked.add(id)
      const last = seen.find((task) => task.id === id)
      if (last) tasks.set(id, last)
    }
    if (missing.some((id) => tasks.has(id)) || tasks.size !== before.size) this.change({ tasks })
    for (const id of missing) void this.read(id).catch(() => {})
  }

  /** As the relay has it now; nothing when there is none any more. */
  read = async (id: string): Promise<WorkbenchTask | undefined> => {
    const answer = await this.get(id)
    const task = answer?.id === id ? answer : undefined
    const before = this.snapshot().tasks
    if (!this.#asked.has(id) || sameJson(before.get(id), task)) return task
    const tasks = new Map(before)
    if (task) tasks.set(id, task)
    else tasks.delete(id)
    this.change({ tasks })
    return task
  }

  reload = () => Promise.all([...this.#asked].map((id) => this.read(id).catch(() => undefined)))

  clear = () => {
    this.#asked.clear()
    this.change({ tasks: new Map() })
  }
}

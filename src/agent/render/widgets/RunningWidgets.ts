import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { fnv1a } from '#shared/text/fnv1a.ts'

const runningKey = 'tovra.widgets.running'
const haltedKey = 'tovra.widgets.halted'
const mostHalted = 30
const script = /<script|\son\w+\s*=|javascript:/i

/**
 * Where widgets share the app's process, one that never ends takes the app along, at each opening of its conversation
 * anew. One that was running when the page froze or died is known from then on.
 */
export class RunningWidgets {
  readonly #running = new Set<{ mark: string }>()
  readonly #halted: readonly string[]
  #isSeen = true

  constructor(private readonly storage: KeyValueStore) {
    const marksIn = (key: string) => {
      const marks = parseJson(storage.get(key) ?? '')
      return Array.isArray(marks) ? marks.filter((mark) => typeof mark === 'string') : []
    }
    this.#halted = [...new Set([...marksIn(runningKey), ...marksIn(haltedKey)])].slice(0, mostHalted)
    if (this.#halted.length) storage.set(haltedKey, JSON.stringify(this.#halted))
    storage.remove(runningKey)
  }

  /** Whether a widget, or what there was of it while it was written, has halted the page before. */
  hasHalted = (html: string) =>
    this.#halted.some((mark) => markOf(html.slice(0, Number.parseInt(mark, 10))) === mark)

  /** Notes that it runs; the answer ends that. What has no script yet is the beginning of many others, and harmless. */
  start(html: string) {
    if (!script.test(html)) return () => {}
    const widget = { mark: markOf(html) }
    this.#running.add(widget)
    this.#write()
    return () => {
      this.#running.delete(widget)
      this.#write()
    }
  }

  /** A page that is told that nobody sees it is well: it may be ended at any time. */
  setSeen(isSeen: boolean) {
    this.#isSeen = isSeen
    this.#write()
  }

  #write() {
    const marks = this.#isSeen ? [...this.#running].map(({ mark }) => mark) : []
    if (marks.length) this.storage.set(runningKey, JSON.stringify(marks))
    else this.storage.remove(runningKey)
  }
}

const markOf = (html: string) => `${html.length} ${fnv1a(html)}`

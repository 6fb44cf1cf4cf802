import { beforeAll, vi } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { UnconfirmedError } from '#relay/errors.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { endGeneration } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { testPhone } from '#relay/testPhone.ts'
import { isRecord } from '#shared/records.ts'

/** What becomes of one write. */
export interface Trouble {
  answer: 'none' | 'refusal' | 'trouble'
  /** It was carried out all the same. */
  isDone?: boolean
  /** Nothing else gets through either, until the line is mended. */
  isOutage?: boolean
}

/** Stands before a request, which it lets through or not. */
type Way = <Reply>(
  send: () => Promise<Reply>,
  replies: Record<Trouble['answer'], () => Reply>,
) => Promise<Reply>

const fail = (error: Error) => () => {
  throw error
}

const refused = (status: number) => new Response('{"error":"不行"}', { status })

const httpReplies = {
  none: fail(new TypeError('Failed to fetch')),
  refusal: () => refused(400),
  trouble: () => refused(502),
}

const commandReplies = {
  none: fail(new UnconfirmedError('电脑端无响应')),
  refusal: fail(new Error('不行')),
  trouble: fail(new UnconfirmedError('电脑端无响应')),
}

/** Commands that change nothing. */
const isReading = (command: string) => /\.(\w*List|list|get|status|info|models)$/.test(command)

/** Whoever gives up doesn't wait for the answer. */
const aborted = (signal?: AbortSignal | null) =>
  new Promise<never>((_, reject) => {
    if (signal?.aborted) reject(signal.reason)
    signal?.addEventListener('abort', () => reject(signal.reason))
  })

/** A phone's storage, which may be full. */
function phoneStorage() {
  const rows = new Map<string, string>()
  return {
    isFull: false,
    rows,
    get length() {
      return rows.size
    },
    key: (at: number) => [...rows.keys()][at] ?? null,
    getItem: (key: string) => rows.get(key) ?? null,
    setItem(key: string, value: string) {
      if (this.isFull) throw new DOMException('full', 'QuotaExceededError')
      rows.set(key, value)
    },
    removeItem: (key: string) => void rows.delete(key),
    clear: () => rows.clear(),
  }
}

/** The sandbox with people on their phones, and a line between the two on which a write can go wrong. */
export function testLine(startSandbox: Parameters<typeof testPhone>[0]) {
  const phones = testPhone(startSandbox)
  const storage = phoneStorage()
  let next: Way | undefined
  let gate: { opened: Promise<void>; writesOnly: boolean } | undefined
  let isDown = false
  let underWay = 0
  const asked: string[] = []

  async function pass<Reply>(
    name: string,
    isWrite: boolean,
    send: () => Promise<Reply>,
    replies: Record<Trouble['answer'], () => Reply>,
    signal?: AbortSignal | null,
  ) {
    const way = isWrite ? next : undefined
    const held = gate && (isWrite || !gate.writesOnly) ? gate.opened : undefined
    if (way) next = undefined
    asked.push(name)
    underWay++
    const tried = isDown ? async () => replies.none() : send
    const reply = await (way ? way(tried, replies) : tried()).finally(() => underWay--)
    await Promise.race([held, held && aborted(signal)])
    return reply
  }

  beforeAll(() => {
    const page = Object.assign(new EventTarget(), { visibilityState: 'visible', hidden: false })
    vi.stubGlobal('document', page)
    vi.stubGlobal('window', page)
    vi.stubGlobal('localStorage', storage)
    vi.stubGlobal('navigator', { onLine: true })
    const { fetch } = globalThis
    vi.stubGlobal('fetch', (input: string | URL, init: RequestInit = {}) => {
      const { method = 'GET', signal } = init
      const name = `${method} ${new URL(String(input)).pathname}`
      return pass(name, method !== 'GET', () => fetch(input, init), httpReplies, signal)
    })
  })

  return {
    storage,

    /** Somebody new with a phone, and the way to have the sandbox do something. */
    async somebody(username?: string) {
      next = gate = undefined
      isDown = storage.isFull = false
      const account = username ? { username, password: `sandbox-${username}` } : phones.newAccount()
      const ctl = await phones.signIn(account)
      const { command } = ctl
      ctl.command = (method, ...rest) =>
        pass(method, !isReading(method), () => command.call(ctl, method, ...rest), commandReplies)
      // The choice of a model goes by its relay alone.
      for (const relay of ctl.all()) {
        const { command } = relay
        const value: typeof command = (method, ...rest) => {
          const send = () => command.call(relay, method, ...rest)
          return /\.setModel$/.test(method) ? pass(method, true, send, commandReplies) : send()
        }
        Object.defineProperty(relay, 'command', { value })
      }
      const control = (order: object) => phones.sandbox.control(order) as Record<string, string>
      const order = (action: string, more: object = {}) => control({ action, account: ctl.username, ...more })
      const { ask } = signedInTo(ctl)
      /** What the relay has at a place of an answer, such as "comments.text". */
      const told = async (path: string, place: string) => {
        const answer = await ask('GET', path, { as: 'oa' })
        if (!answer?.ok) throw new Error(`${path}: ${answer?.error}`)
        const inside = (found: unknown[], name: string) =>
          found.flatMap((one) => (isRecord(one) ? (one[name] ?? []) : []))
        return place.split('.').reduce(inside, [answer.ok]).map(String)
      }
      return { ctl, control, order, told, password: account.password ?? '' }
    },

    /** Until nothing is asked for any more. Some requests are hashed first, which is done elsewhere and in turn. */
    async calm() {
      for (let turns = 0; turns < 5; turns++) {
        await crypto.subtle.digest('SHA-256', new Uint8Array(1))
        await settled()
        if (underWay > 0) turns = 0
      }
    },

    /** All that was asked for so far. */
    get asked() {
      return [...asked]
    },

    /** Somebody else signs in on the same phone. */
    async signInAnother(ctl: MultiNodeController) {
      endGeneration()
      ctl.close()
      await phones.enter(ctl, phones.newAccount())
    },

    /**
     * What is asked for from now on is carried out, but its answers wait: `end` lets those of later requests pass, and
     * `answer` all of them.
     */
    hold({ writesOnly = false } = {}) {
      let answer = () => {}
      const opened = new Promise<void>((resolve) => {
        answer = resolve
      })
      gate = { opened, writesOnly }
      return { answer, end: () => (gate = undefined) }
    },

    mend() {
      isDown = false
    },

    /** The next write goes wrong. The answer tells whether there was one. */
    spoilNextWrite({ answer, isDone, isOutage = false }: Trouble) {
      next = async (send, replies) => {
        if (isDone) await send()
        isDown = isOutage
        return replies[answer]()
      }
      return () => next === undefined
    },
  }
}

/** Somebody with a phone. */
export type Somebody = Awaited<ReturnType<ReturnType<typeof testLine>['somebody']>>

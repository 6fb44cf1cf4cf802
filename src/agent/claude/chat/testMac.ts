/*
 * Plays the computer and the line to it in memory, so that tests can run real ClaudeConversations
 * without a network. A chat from open() calls the controller, whose orders pass through #take;
 * there they are noted, refused, delayed or carried out on the sessions. An order that starts a
 * turn adds a follower to it, and its promise stays open until finish() or cutLink() settles it.
 * Time is a manual clock: the methods that change the state of the Mac or the link advance it by
 * 10 ms, so that the chats can react before the test looks. All chats of one TestMac share its
 * storage, so a reopened chat finds what an earlier one wrote.
 */
import { ImageDraftStore } from '#agent/chat/sending/enclosures/ImageDraftStore.ts'
import { memoryOutbox } from '#agent/chat/testComputer.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { Changes } from '#relay/changes.ts'
import { HostReplyError, RelayLinkError } from '#relay/errors.ts'
import type { HostReach } from '#relay/multiNodeController.ts'
import type { HostWatchHandlers } from '#relay/socket/HostNotices.ts'
import type { ClaudeMessage, ClaudeRuntime } from '../claudeSession.ts'
import type { ClaudeController } from './ClaudeComputer.ts'
import { ClaudeConversation } from './ClaudeConversation.ts'

type Params = Record<string, unknown>
type OnEvent = (event: unknown) => void

interface Session {
  id: string
  cwd: string
  title: string
  resumable: boolean
  messages: ClaudeMessage[]
}

let ids = 0
/**
 * The counter belongs to the module, so ids differ between all TestMacs of a run, but their
 * numbers depend on what was made before.
 */
const newId = () => `id-${++ids}`

/** A turn as the computer has it, whoever hears of it. */
class Turn {
  readonly followers = new Set<{ onEvent: OnEvent; resolve: () => void; reject: (error: Error) => void }>()

  constructor(
    readonly session: Session,
    readonly params: Params,
  ) {}

  say(...events: object[]) {
    // The event is spread last, so one that brings its own runId keeps it.
    for (const event of events) for (const { onEvent } of this.followers) onEvent({ runId: 'run', ...event })
  }
}

export const words = (text: string) => ({
  type: 'assistant',
  message: { content: [{ type: 'text', text }] },
})

/** A Mac with one session, which does exactly what a test tells it, and the phone's way to it. */
export class TestMac {
  readonly clock = new ManualClock()
  readonly storage = memoryKeyValue()
  outbox = memoryOutbox()
  readonly imageDrafts = new ImageDraftStore(this.storage, null)
  readonly sessions: Session[] = [
    { id: 's1', cwd: '/projects/notes', title: 'Notes', resumable: true, messages: [] },
  ]
  readonly trusted = new Set(['/projects/notes'])
  readonly orders: { method: string; params: Params }[] = []
  /** Every computer that something was sent to. */
  readonly addressees = new Set<string | undefined>()
  /** What the next orders answer in place of doing them. Lost or late ones are carried out, but nobody hears of it. */
  readonly refuse: Record<string, Error | 'lost' | 'late'> = {}
  /** What the transcript makes of a prompt. */
  wording = (prompt: string) => prompt
  /** What runs now, the latest last. */
  turns: readonly Turn[] = []
  /** The turns that were begun here, by their prompts. */
  readonly begun: string[] = []
  /** Whether the user agrees to the use of AI: every message waits for that. */
  consents = async () => true
  #reach: HostReach = 'there'
  readonly #changes = new Changes()
  readonly #watchers = new Set<HostWatchHandlers>()

  open(sessionId: string | undefined = 's1', cwd = '/projects/notes') {
    const { clock, storage, outbox, imageDrafts } = this
    const runtime = (): ClaudeRuntime => ({ ultracode: false })
    const place = { device: 'mac', ...(sessionId && { sessionId }), cwd }
    const chat = new ClaudeConversation(this.ctl, place, runtime, {
      clock,
      storage,
      outbox,
      imageDrafts,
      newId,
      // Looked up at each call, so a test can replace consents while a chat is open. The outbox,
      // in contrast, is the one that was set when the chat was opened.
      consents: () => this.consents(),
    })
    // start() runs at once, and what it returns becomes close(); whoever opens another chat in its
    // place should call that first.
    return Object.assign(chat, { close: chat.start() })
  }

  get turn() {
    return this.turns.at(-1)
  }

  asked = (method: string) =>
    this.orders.filter((order) => order.method === method).map(({ params }) => params)

  /** Somebody at the Mac writes. */
  async writeThere(prompt: string) {
    this.#begin(this.sessions[0]!, { prompt })
    for (const { run } of this.#watchers) run?.({ device: 'mac', kind: 'start', sessionId: 's1' })
    await this.clock.advance(10)
  }

  /** The turn ends with these words, and perhaps an error; the transcript keeps both. */
  async finish(text = 'done', error?: Error) {
    // There has to be a running turn; callers check this.turn when they can't be sure.
    const turn = this.turn!
    turn.say(words(text))
    turn.session.messages.push({ id: newId(), role: 'assistant', text })
    if (error)
      turn.session.messages.push({ id: 'e', role: 'assistant', kind: 'run-error', text: error.message })
    // By the time the followers go on, the turn is off the list and its words are in the
    // transcript. A follower that sends the next message at once therefore finds the session free.
    this.turns = this.turns.filter((other) => other !== turn)
    for (const { resolve, reject } of turn.followers)
      if (error) reject(error)
      else resolve()
    await this.clock.advance(10)
  }

  /** Whoever listened hears no more; the turn goes on. */
  async cutLink() {
    this.#reach = 'no link'
    for (const { followers } of this.turns) {
      for (const { reject } of followers) reject(new RelayLinkError('连接已断开'))
      // Without followers the turn runs on unheard, and restoreLink() doesn't bring them back: a
      // chat has to subscribe again.
      followers.clear()
    }
    this.#changes.tell()
    await this.clock.advance(10)
  }

  /** The Mac sleeps; the phone's own line is good. */
  async goAway() {
    // Followers are kept here, unlike in cutLink(), so open streams neither fail nor end. Only new
    // orders are turned down.
    this.#reach = 'away'
    this.#changes.tell()
    await this.clock.advance(10)
  }

  async restoreLink() {
    this.#reach = 'there'
    this.#changes.tell()
    await this.clock.advance(10)
  }

  #begin(session: Session, params: Params) {
    const { prompt, images } = params
    const text = this.wording(String(prompt))
    const message = { id: newId(), role: 'user', text } as const
    session.messages.push(Array.isArray(images) && images.length > 0 ? { ...message, images } : message)
    // Kept as it was sent, while the transcript gets what wording() makes of it, so tests can let
    // the two differ.
    this.begun.push(String(prompt))
    const turn = new Turn(session, params)
    // A new array leaves a loop over the old one undisturbed, and the last place makes this the
    // turn that finish() ends.
    this.turns = [...this.turns, turn]
    return turn
  }

  #runningIn = (id: string) => this.turns.find(({ session }) => session.id === id)

  #follow = (turn: Turn, onEvent: OnEvent) =>
    new Promise<void>((resolve, reject) => void turn.followers.add({ onEvent, resolve, reject }))

  /** Carries an order out unless it is refused or its way is cut. */
  async #take<Result>(method: string, params: Params, act: () => Result): Promise<Awaited<Result>> {
    // Noted before anything can fail, so orders also holds those that never reached the Mac.
    this.orders.push({ method, params })
    if (this.#reach !== 'there') throw new RelayLinkError('连接已断开')
    const refusal = this.refuse[method]
    // A refusal serves one order. It is taken only after the link was checked, so an order that
    // fails for want of a link leaves it for the next.
    delete this.refuse[method]
    if (refusal instanceof Error) throw refusal
    // The async wrapper turns a throw of act() into a rejection, and both end here, since the
    // sender has already been told that the link broke.
    const unheard = () => void (async () => act())().catch(() => {})
    // Carried out even if the link is down by then. A late claude.run begins its turn 5000 ms
    // after the sender saw it fail, so sending it again at once could run the prompt twice.
    if (refusal === 'late') this.clock.after(5000, unheard)
    if (refusal === 'lost') unheard()
    if (refusal) throw new RelayLinkError('连接已断开')
    return await act()
  }

  #answer(method: string, { id, cwd }: Params) {
    const session = this.sessions.find((one) => one.id === id)
    if (method === 'claude.sessions.list') return this.sessions.map(({ messages: _, ...session }) => session)
    // A copy, so that messages added later don't show up in a transcript a chat has already read.
    // An unknown id falls through to the error at the end.
    if (method === 'claude.sessions.get' && session) return structuredClone(session)
    if (method === 'claude.models.list') return [{ id: 'claude-opus', label: 'Opus' }]
    if (method === 'claude.workspace.trust.get') return { trusted: this.trusted.has(String(cwd)) }
    if (method === 'claude.workspace.trust.set') return void this.trusted.add(String(cwd))
    throw new HostReplyError(`没有 ${method}`)
  }

  /**
   * Has to stand below #changes, which #controller() reads while the object is being built.
   */
  readonly ctl = this.#controller()

  #controller() {
    const ctl = {
      account: 'demo',
      username: 'demo',
      httpAuth: () => ({ base: 'https://relay.example.org', token: 'token' }),
      changes: this.#changes,
      reachOf: () => this.#reach,
      command: (method: string, params: Params = {}, _timeout?: number, host?: string) => {
        this.addressees.add(host)
        return this.#take(method, params, () => this.#answer(method, params))
      },
      createClaude: async (_: string, params: Params, onEvent: OnEvent) => {
        // Consent comes before #take, so an order that still waits for it isn't in orders yet.
        await this.consents()
        return this.#take('claude.create', params, async () => {
          const session = {
            id: `s${this.sessions.length + 1}`,
            cwd: String(params.cwd),
            title: '',
            resumable: true,
            messages: [],
          }
          this.sessions.push(session)
          // The new id is returned only when the turn has ended. If the link is cut before that,
          // the caller gets an error although the session exists.
          await this.#follow(this.#begin(session, params), onEvent)
          return { id: session.id, cwd: session.cwd }
        })
      },
      runClaude: async (host: string, params: Params, onEvent: OnEvent) => {
        await this.consents()
        this.addressees.add(host)
        return this.#take('claude.run', params, () => {
          const session = this.sessions.find(({ id }) => id === params.sessionId)!
          // Checked when the order is carried out, not when it is sent, so a late one can still
          // meet a turn begun in the meantime.
          if (this.#runningIn(session.id)) throw new HostReplyError('正在运行')
          return this.#follow(this.#begin(session, params), onEvent)
        })
      },
      subscribeOn: (host: string, sessionId: string, onEvent: OnEvent) => {
        this.addressees.add(host)
        return this.#take('agent.subscribe', { sessionId }, () => {
          const turn = this.#runningIn(sessionId)
          // With no turn running this resolves at once, which followTurn reports as "nothing" if
          // no event was heard.
          return turn && this.#follow(turn, onEvent)
        })
      },
      answerClaudePermission: (_: string, ...answer: unknown[]) =>
        this.#take('claude.permission', { answer }, () => {}),
      // Only noted: the turn runs on until the test ends it with finish(). The caller gets no
      // promise, so a failure has to be swallowed here.
      abortClaude: (_: string, runId: string) =>
        void this.#take('claude.abort', { runId }, () => {}).catch(() => {}),
      watchHost: (_: string, handlers: HostWatchHandlers) => {
        this.#watchers.add(handlers)
        return () => this.#watchers.delete(handlers)
      },
    }
    // The cast hides from the type checker which members are absent, so a chat that calls another
    // one fails only when the test runs.
    return ctl as unknown as ClaudeController
  }
}

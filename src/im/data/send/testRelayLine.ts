import type { UploadTransport } from '#files/relay/imUploadTransport.ts'
import { type Clock, sleep } from '#platform/clock.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { randomId } from '#platform/randomId.ts'
import type { Answer, Question } from '#relay/http/askRelay.ts'
import { SignedIn } from '#relay/http/SignedIn.ts'
import type { ImEvent } from '#relay/socket/frames.ts'
import type { ImSendResult } from '#relay/socket/ImSends.ts'
import type { RelayStatus } from '#relay/socket/RelayConnection.ts'
import { parseFileBody } from '#shared/im/fileBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import type { ImSendArgs } from '#shared/im/sending.ts'
import { Listeners } from '#shared/Listeners.ts'
import { Messaging } from '../Messaging.ts'
import type { MessagingController } from '../MessagingSignIn.ts'
import { followRelay } from '../news/followRelay.ts'
import { TestWindow } from '../outbox/testWindow.ts'
import { memoryPhone, testSurroundings } from '../testSurroundings.ts'
import { TestConversation } from '../threads/testConversation.ts'

/** "silent": whatever leaves is lost, though the phone hasn't noticed; "deaf": only the answers are. */
export type Line = 'cut' | 'deaf' | 'open' | 'silent'

const travelMs = 40
const socketPatienceMs = 2500
const httpPatienceMs = 20_000
const me = 'ann'
const base = 'https://relay.example.org'

/** What a message says, in a word. */
export function wordsOf({ body, type }: Pick<ImMessage, 'body' | 'type'>) {
  const file = type === 'file' ? parseFileBody(body) : undefined
  return file?.voice ? 'voice' : (file?.name ?? body)
}

/** One window of the app, which may be put away or closed. */
export class TestPage {
  readonly window = new TestWindow()
  readonly events = new Listeners<[ImEvent]>()
  readonly statuses = new Listeners<[RelayStatus]>()
  readonly seen = new Listeners()
  readonly clock: Clock
  state: 'asleep' | 'awake' | 'closed' = 'awake'
  /** It may run all the same. */
  isHidden = false
  messaging!: Messaging
  #late: (() => void)[] = []
  #looks = 0

  constructor(
    clock: Clock,
    private readonly lineStatus: () => RelayStatus,
  ) {
    this.clock = {
      // As on a real clock no two moments are the same.
      now: () => clock.now() + ++this.#looks / 1000,
      after: (ms, action) => {
        let isWanted = true
        const cancel = clock.after(ms, () => this.run(() => isWanted && action()))
        return () => {
          isWanted = false
          cancel()
        }
      },
      every: (ms, action) => clock.every(ms, () => this.state === 'awake' && action()),
    }
  }

  /** While the phone is put away nothing runs, and all of it afterwards. */
  run(action: () => void) {
    if (this.state === 'awake') action()
    else if (this.state === 'asleep') this.#late.push(action)
  }

  putAway(state: 'asleep' | 'awake' = 'asleep') {
    this.state = state
    this.window.isAsleep = state === 'asleep'
    this.isHidden = true
  }

  takeUp = () => {
    this.state = 'awake'
    this.window.isAsleep = false
    this.isHidden = false
    for (const action of this.#late.splice(0)) action()
    this.statuses.tell('offline')
    this.statuses.tell(this.lineStatus())
    this.seen.tell()
  }

  close() {
    this.state = 'closed'
    this.window.close()
  }

  /** The user's own messages in a chat, with how they stand. */
  shown = (conv = 'd:1') =>
    this.messaging.threads
      .of(conv)
      .snapshot()
      .rows.filter(({ sender }) => sender === me)
      .map((row) => [wordsOf(row), row.local].filter(Boolean).join(' '))
}

/** A relay with one chat, and the line to it, in a test's own time. */
export class TestRelayLine {
  readonly clock = new ManualClock()
  readonly chat = new TestConversation()
  /** A new chat begins with its first message. */
  isBegun = true
  /** Its store of files may have trouble of its own. */
  takesFiles = true
  #token = 1
  #line: Line = 'open'
  readonly #pages: TestPage[] = []
  readonly #names = new Map<string, string>()
  /** It knows each message by its id, whatever has become of it. */
  readonly #taken = new Map<string, { conv: string; seq: number; at: number }>()

  /** What the user's own messages say. */
  get received() {
    return this.chat.rows.filter(({ sender, type }) => sender === me && type !== 'revoke').map(wordsOf)
  }

  get #status(): RelayStatus {
    return this.#line === 'cut' ? 'offline' : 'online'
  }

  change(line: Line) {
    const before = this.#status
    this.#line = line
    const status = this.#status
    if (status !== before) for (const page of this.#pages) page.run(() => page.statuses.tell(status))
  }

  /** The token that the phone has is refused once. */
  renewSignIn() {
    this.#token++
  }

  /** Takes a question to the relay, and its answer back if the line lets it and the page still runs. */
  async #carry<Reply>(page: TestPage, patienceMs: number, act: () => Reply): Promise<Reply | undefined> {
    if (this.#line === 'cut') return undefined
    const reply = this.#line === 'silent' ? undefined : await act()
    await sleep(travelMs, this.clock)
    if (page.state === 'closed') return new Promise(() => {})
    if (this.#line === 'open' && reply !== undefined && page.state === 'awake') return reply
    await sleep(patienceMs, page.clock)
    return undefined
  }

  #take({ body = '', fileId = '', id, quote, type, voice }: ImSendArgs) {
    const known = this.#taken.get(id)
    if (known) return known
    const file = { fileId, name: this.#names.get(fileId) ?? fileId, size: 1, voice: !!voice, ...voice }
    const { at, seq } = this.chat.post({
      id,
      sender: me,
      type: type ?? 'text',
      body: type === 'file' ? JSON.stringify(file) : body,
      at: this.clock.now(),
      ...(quote && { quote: { ...quote } }),
    })
    this.isBegun = true
    const ack = { conv: 'd:1', seq, at }
    this.#taken.set(id, ack)
    const event = { event: 'message', conv: 'd:1', seq, from: me } as ImEvent
    for (const page of this.#pages) if (page.state === 'awake') page.events.tell(event)
    return ack
  }

  #answer(method: string, path: string, body: object = {}): Answer | Promise<Answer> {
    const [place = ''] = path.split('?')
    if (place === '/app/im/send') return { ok: { ...this.#take(body as ImSendArgs) } }
    if (place === '/app/im/pull') return this.chat.ask(method, path) as Promise<Answer>
    if (place === '/app/im/conversations') return { ok: { conversations: this.#chats() } }
    if (place !== '/app/im/revoke') return { error: 'HTTP 404', status: 404 }
    this.chat.revoke((body as { seq: number }).seq)
    return { ok: {} }
  }

  #chats() {
    const { latest, shown } = this.chat
    return this.isBegun
      ? [{ id: 'd:1', kind: 'direct', peer: 'lin', lastSeq: latest, last: shown.at(-1) }]
      : []
  }

  /** Opens the app in a window, on a phone that may have something from earlier; it may find no relay. */
  async open(phone = memoryPhone(), isFound = true): Promise<TestPage> {
    const page = new TestPage(this.clock, () => this.#status)
    this.#pages.push(page)
    let token = this.#token
    const renewLater = () => {
      token = this.#token
    }
    const ctl = {
      account: '',
      get username() {
        return page.state === 'closed' ? '' : me
      },
      httpAuth: () => (isFound ? { base, token: `${token}` } : null),
      imSend: async (args: ImSendArgs): Promise<ImSendResult> => {
        const ack = await this.#carry(page, socketPatienceMs, () => this.#take(args))
        return ack ? { kind: 'ack', ...ack } : { kind: 'undelivered', wsOpen: this.#line !== 'cut' }
      },
      imStatus: isFound ? 'online' : 'connecting',
      onIm: page.events.add,
      onImStatus: page.statuses.add,
      onOa: () => () => {},
    }
    const signIn = new SignedIn(ctl as unknown as MessagingController)
    const ask = async (method: string, path: string, { body }: Question = {}) => {
      const isOld = token < this.#token
      const reply = await this.#carry(page, httpPatienceMs, () =>
        isOld ? { error: 'HTTP 401', status: 401 } : this.#answer(method, path, body),
      )
      if (isOld) renewLater()
      return signIn.isCurrent() ? (reply ?? { error: '网络错误' }) : undefined
    }
    const uploadTransport: UploadTransport = async ({ body, path, timeoutMs }) => {
      const isOld = token < this.#token
      const { name = '', uploadId } = body as { name?: string; uploadId?: string }
      const reply = await this.#carry(page, timeoutMs, () => {
        if (isOld) return { status: 401, body: {} }
        if (!this.takesFiles) return { status: 503, body: {} }
        if (!path.endsWith('init')) return { status: 200, body: { id: uploadId } }
        const id = randomId()
        this.#names.set(id, name)
        return { status: 200, body: { uploadId: id } }
      })
      if (isOld) renewLater()
      if (!reply) throw new Error('网络错误')
      return reply
    }
    const surroundings = testSurroundings(page.clock, {
      ...phone,
      uploadTransport,
      windows: { ...page.window, onAnnounced: (hear) => page.window.onAnnounced(() => page.run(hear)) },
      storedRelay: () => base,
      isHidden: () => page.isHidden,
      onSeen: page.seen.add,
    })
    page.messaging = new Messaging(Object.assign(signIn, { ask }), surroundings)
    followRelay(page.messaging)
    await this.clock.advance(travelMs)
    return page
  }
}

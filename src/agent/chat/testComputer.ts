/*
 * Plays both ends of a conversation in memory, so that a test decides what a computer answers and
 * when, while real chat code runs on the phone's side. TestPhone builds the coordinator from its
 * own stores and hands it the computer's `ctl`; requests go from there through one command path,
 * and turns through streams that the test feeds and closes. Both sides share one manual clock, so
 * delays pass only when a test advances it. Changing the transcript and telling of it are separate
 * steps: write raises the revision that sessions.get compares, and notify reaches the watchers.
 */
import { vi } from 'vitest'
import type { StoredVoiceDraft } from '#media/audio/recorder/voiceDrafts.ts'
import { sleep } from '#platform/clock.ts'
import { type KeyValueStore, memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { Changes } from '#relay/changes.ts'
import { HostReplyError, RelayLinkError } from '#relay/errors.ts'
import type { HostWatchHandlers } from '#relay/socket/HostNotices.ts'
import type { RunOptions } from '#relay/socket/HostStreams.ts'
import { Listeners } from '#shared/Listeners.ts'
import type { OutboxStorage } from '#shared/outboxStorage.ts'
import { readRows } from '#shared/records.ts'
import { wireHash } from '#shared/sync/wireHash.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { MirrorBackend } from '../mirror/MirrorBackend.ts'
import { SessionMirror } from '../mirror/SessionMirror.ts'
import { transcriptWindowCache } from '../mirror/TranscriptCache.ts'
import type { ChatController } from './ConversationBinding.ts'
import { ConversationCoordinator, type ConversationOptions } from './ConversationCoordinator.ts'
import { ImageDraftStore } from './sending/enclosures/ImageDraftStore.ts'
import { type KeptFile, keptForm, readKeptFile } from './sending/enclosures/KeptFiles.ts'
import type { ConversationSurroundings } from './surroundings.ts'

type Params = Record<string, unknown>
type Answer = (params: Params) => unknown

/**
 * Carries no createdAt, so code that compares times finds none; SentMessages, for one, counts it
 * as 0.
 */
export const said = (id: string, text: string, role: SessionMessage['role'] = 'user'): SessionMessage => ({
  id,
  role,
  content: [{ type: 'text', text }],
})

/** A stream that the phone has open: a turn that it began, or one that it follows. */
export interface OpenStream {
  params: Params
  emit(...events: object[]): void
  end(): void
  fail(error: Error): void
}

/** A computer with one conversation that does exactly what a test tells it, and the phone's way to it. */
export class TestComputer {
  readonly clock = new ManualClock()
  messages: SessionMessage[] = []
  revision = 1
  generation = 'g1'
  /** The run that the computer reports. */
  runId: string | undefined
  /**
   * Also holds requests that failed because the link was down or the method had no answer, in the
   * order they were made.
   */
  readonly calls: { method: string; params: Params }[] = []
  /** Answers in place of the usual ones. */
  readonly answers: Record<string, Answer> = {}
  readonly runs: OpenStream[] = []
  readonly subscriptions: OpenStream[] = []
  /** Hears of each of them that the phone opens. */
  onStream: (stream: OpenStream) => void = () => {}
  readonly delivered: { id: string; text: string; imageCount: number }[] = []
  /** What turns wait for before they leave the phone. */
  beforeRuns: Promise<unknown> | undefined
  /** How long each answer takes. */
  delayMs = 0
  /** Every computer that something was sent to. */
  readonly addressees = new Set<unknown>()
  #isLinked = true
  #token = 'token'
  /**
   * Has to stand above `ctl`, whose initializer reads it: fields are set in the order they are
   * declared.
   */
  readonly #changes = new Changes()
  /** Breaks off whatever is on its way when the link goes away. */
  readonly #cut = new Listeners()
  #watchers: HostWatchHandlers[] = []
  #held: (() => void)[] | undefined

  /** The whole transcript changes, and the phone hears of it. */
  write(...messages: SessionMessage[]) {
    // A new array leaves lists taken earlier as they were. Called without messages, it still
    // raises the revision, which is needed after messages were removed or the generation changed.
    this.messages = [...this.messages, ...messages]
    this.revision++
  }

  notify(kind: 'sessions' | 'run' | 'queue', notice: Params = {}) {
    const whole = { world: 'code', sessionId: 's1', ...notice }
    for (const handlers of this.#watchers) handlers[kind]?.(whole as never)
  }

  /** What the computer answers from then on is lost, even if it has done what it was asked for. */
  cutLink() {
    // The flag falls first, so that whoever hears of the cut below and asks again at once is
    // refused as well.
    this.#isLinked = false
    this.#cut.tell()
    this.#changes.tell()
    // Goes through a copy of both lists, since a stream that fails leaves its list and the loop
    // would skip the next one.
    for (const stream of [...this.runs, ...this.subscriptions]) stream.fail(new RelayLinkError('连接已断开'))
  }

  restoreLink() {
    // Requests work again, but streams that broke off stay closed until the phone opens new ones.
    this.#isLinked = true
    this.#changes.tell()
  }

  /** As happens when the line comes up: the same person is still signed in. */
  renewToken() {
    this.#token = `${this.#token}+`
    this.#changes.tell()
  }

  /** Takes the computer off the line, or back on it; nothing that it says or is told meanwhile arrives. */
  setOnline(online: boolean) {
    for (const row of this.ctl.hosts) row.online = online
    this.#changes.tell()
  }

  /** Keeps answers back until the returned function is called. */
  hold() {
    // Each hold has its own list. If another begins before this one is released, the check below
    // leaves the newer one in force, and only the answers gathered here go out.
    const held: (() => void)[] = []
    this.#held = held
    return async () => {
      if (this.#held === held) this.#held = undefined
      for (const release of held) release()
      await settled()
    }
  }

  asked = (method: string) => this.calls.filter((call) => call.method === method).map(({ params }) => params)

  readonly #usual: Record<string, Answer> = {
    'sessions.get': (params) => this.#session(params),
    'sessions.archive': () => ({ items: [], total: 0 }),
    'agent.status': () => (this.runId ? { inProgress: true, runId: this.runId } : { inProgress: false }),
    'agent.abort': () => {
      // Only the reported run goes. Streams stay open and no notice is sent, so a test that needs
      // either has to see to it.
      this.runId = undefined
      return { drainPaused: false, drainVersion: 1, heldByStop: true }
    },
    'queue.list': () => [],
    // What began a turn wasn't delivered.
    'agent.deliveryStatus': ({ id }) => ({
      state: this.delivered.some((message) => message.id === id) ? 'inserted' : 'unknown',
    }),
    'agent.deliverUserMessage': ({ id, text, imageCount }) => {
      const message = { id: String(id), text: String(text), imageCount: Number(imageCount) }
      // A repeated id adds nothing and gets the same reply, so sending again after a lost answer
      // leaves one message.
      if (!this.#knows(id)) this.delivered.push(message)
      return { id, state: 'inserted', offered: true }
    },
    'audio.upload': () => ({ type: 'audio', mediaType: 'audio/webm', source: '/voice/1.webm' }),
    'audio.transcribe': ({ audio }) => ({
      ...(audio as object),
      transcription: { status: 'completed', text: '念出来的话' },
    }),
  }

  #knows = (id: unknown) => [...this.messages, ...this.delivered].some((message) => message.id === id)

  /**
   * Gives the messages from start up to, but not including, end. With 10 messages, before 8 and
   * limit 3 make end 8 and start 5: places 5 to 7 counted from 0, msgOffset 5, and the id at place
   * 8 as the boundary. Without limit and tail, start is 0. A before past the last message is cut
   * to the length, and then there is no boundary.
   */
  #session({ before, limit, tail, sync }: Params) {
    const { messages, revision, generation } = this
    const end = Math.min(Number(before ?? messages.length), messages.length)
    const start = Math.max(0, end - Number(limit ?? tail ?? end))
    const known = (sync as { r?: number } | undefined)?.r ?? 0
    // Looks at the revision alone, so other changes stay unseen by an up-to-date phone until write
    // has raised it. A request without sync counts as 0, below the first revision.
    if (known === revision) return { id: 's1', revision, sync: { mode: 'unchanged' } }
    // At revision 5, a phone that knows 3 gets "behind" and one that knows 7 gets "revision".
    const reason = known > revision ? 'revision' : 'behind'
    return {
      id: 's1',
      revision,
      storageGeneration: generation,
      cwd: '/home/demo',
      messages: messages.slice(start, end).map((message) => ({ ...message, wireHash: wireHash(message.id) })),
      msgOffset: start,
      msgTotal: messages.length,
      userTurnsBefore: messages.slice(0, start).filter(({ role }) => role === 'user').length,
      ...(before !== undefined && messages[end] && { boundaryMessageId: messages[end].id }),
      ...(sync !== undefined && { sync: { mode: 'reset', reason } }),
    }
  }

  async #command(method: string, params: Params = {}) {
    this.calls.push({ method, params })
    const answer = this.answers[method] ?? this.#usual[method]
    // Stands before the answer is run: with the link already down the computer does nothing,
    // unlike with a cut that comes later.
    if (!this.#isLinked) throw new RelayLinkError('连接已断开')
    if (!answer) throw new HostReplyError(`Unknown method: ${method}`)
    let stop = () => {}
    // When this wins the race the answer has already been started, so what it did to the computer
    // stays though the phone gets an error. The listener goes once the request is settled, or they
    // would pile up.
    const cut = new Promise<never>((_, reject) => {
      stop = this.#cut.add(() => reject(new RelayLinkError('连接已断开')))
    })
    return Promise.race([this.#result(answer, params), cut]).finally(stop)
  }

  async #result(answer: Answer, params: Params) {
    const result = await answer(params)
    // Read only after the answer is worked out, so a hold keeps back the reply and not the deed.
    // One that begins while a slow answer is still running catches it too.
    const held = this.#held
    if (held) await new Promise<void>((release) => held.push(release))
    if (this.delayMs) await sleep(this.delayMs, this.clock)
    // Copied last, so that phone and computer never share an object through an answer.
    return structuredClone(result)
  }

  /**
   * The promise is what the phone waits on: it resolves on end and rejects on fail. A stream is
   * open as long as it is in the list, so events after that are dropped, and a second end or fail
   * changes nothing.
   */
  #stream(streams: OpenStream[], params: Params, onEvent: (event: unknown) => void) {
    return new Promise<void>((resolve, reject) => {
      if (!this.#isLinked) return reject(new RelayLinkError('连接已断开'))
      const isOpen = () => streams.includes(stream)
      // Without the check, indexOf would give -1 for a closed stream and splice would take out the
      // last open one.
      const close = () => isOpen() && streams.splice(streams.indexOf(stream), 1)
      const stream: OpenStream = {
        params,
        emit: (...events) => {
          if (isOpen()) for (const event of events) onEvent(structuredClone(event))
        },
        end: () => {
          close()
          resolve()
        },
        fail: (error) => {
          close()
          reject(error)
        },
      }
      // Listed before onStream runs, since a handler may emit or end at once and both look in the
      // list.
      streams.push(stream)
      this.onStream(stream)
    })
  }

  /** The controller that the conversation gets. */
  readonly ctl = this.#controller()

  #controller() {
    const command = (method: string, params?: object, _?: number, host?: string) => {
      this.addressees.add(host)
      return this.#command(method, params as Params)
    }
    // An arrow function, because `this` in the status getter below is the ctl object, which lacks
    // the private field.
    const isLinked = () => this.#isLinked
    // Reads `ctl` only when called; while the controller is being built, that field is still
    // unset.
    const isOnline = () => this.ctl.hosts.every(({ online }) => online)
    const changes = this.#changes
    const unsubscribe = () => {}
    const ctl = {
      account: 'demo',
      username: 'demo',
      host: 'pc',
      hosts: [{ device: 'pc', name: 'Studio', online: true, version: '9.0.0' }],
      get status() {
        return isLinked() ? 'online' : 'offline'
      },
      balance: 10,
      isBalanceKnown: true,
      hostedModels: [],
      cloudAssistTargets: [],
      moduleHosts: [],
      boundCloud: undefined,
      boundCloudCurrent: true,
      httpAuth: () => ({ base: 'https://relay.example.org', token: this.#token }),
      moduleIdentity: () => undefined,
      changes,
      reachOf: () => (isLinked() ? (isOnline() ? 'there' : 'away') : 'no link'),
      checkLinkTo: () => {},
      command,
      runOn: async (
        host: string,
        params: object,
        onEvent: (event: unknown) => void,
        { leaving }: RunOptions = {},
      ) => {
        this.addressees.add(host)
        // The run joins the open ones only after this wait. If the link is cut meanwhile, it fails
        // as it opens, with leaving already called.
        await this.beforeRuns
        leaving?.()
        return this.#stream(this.runs, params as Params, onEvent)
      },
      subscribeOn: (host: string, sessionId: string, onEvent: (event: unknown) => void) => {
        this.addressees.add(host)
        // Passes no prompt, which is how TestAssistant tells a follower from a new turn.
        return this.#stream(this.subscriptions, { sessionId }, onEvent)
      },
      deliveryStatus: async (_: string, id: string, _world: unknown, host: string) =>
        ((await command('agent.deliveryStatus', { id }, 0, host)) as Params).state,
      deliverUserMessage: (
        _: string,
        text: string,
        id: string,
        _world: unknown,
        host: string,
        images: unknown[] = [],
        imageRefs: unknown[] = [],
      ) => {
        // Only the number reaches the answer: two images and one reference arrive as 3.
        const imageCount = images.length + imageRefs.length
        return command('agent.deliverUserMessage', { text, id, imageCount }, 0, host)
      },
      uploadImages: async (
        files: { blob: Blob; mediaType: string }[],
        _: unknown,
        { requestId }: { requestId: string },
        host: string,
      ) => {
        // There is no usual answer for this method, so a test with pictures has to give one or the
        // upload fails. Its result is dropped; it can only delay the upload or make it fail.
        await command('image.upload', { requestId }, 0, host)
        return files.map(({ blob, mediaType }, at) => ({
          kind: 'image-ref',
          version: 1,
          id: `${'a'.repeat(64)}-${at}`,
          sha256: 'b'.repeat(64),
          size: blob.size,
          mediaType,
        }))
      },
      uploadVoice: (_: Blob, about: object, host: string) => command('audio.upload', about, 0, host),
      transcribeVoice: (audio: object, requestId: string, host: string) =>
        command('audio.transcribe', { audio, requestId }, 0, host),
      watchHost: (_: string, handlers: HostWatchHandlers) => {
        this.#watchers.push(handlers)
        return () => void this.#watchers.splice(this.#watchers.indexOf(handlers), 1)
      },
      onSessionModelsChanged: () => unsubscribe,
      getSessionModel: () => undefined,
      getDefaultModel: () => undefined,
      observeSessionModel: () => {},
      fetchHosted: async () => {},
      fetchLocalModels: async () => {},
      sessionModelError: () => undefined,
      acknowledgeSessionModelError: () => {},
      projectWorkspaceState: () => ({ phase: 'idle' }),
      skillsList: async () => null,
      supportsBinaryTransfer: () => false,
    }
    // The cast hides from the type checker whatever ChatController has beyond the members above;
    // code that comes to need another one finds undefined until it is added here.
    return ctl as unknown as ChatController & typeof ctl
  }
}

class MemoryBackend implements MirrorBackend {
  readonly #rows = new Map<string, { revision: number; payload: string }>()

  async head(kind: string, id: string) {
    return this.#rows.get(`${kind} ${id}`)
  }

  async getGuarded(kind: string, id: string) {
    return this.#rows.get(`${kind} ${id}`)
  }

  /**
   * Replaces what is there, even a row with a higher revision.
   */
  async put(kind: string, id: string, revision: number, payload: string) {
    this.#rows.set(`${kind} ${id}`, { revision, payload })
  }

  async remove(kind: string, id: string) {
    this.#rows.delete(`${kind} ${id}`)
  }

  async removeByPrefix(kind: string, prefix: string) {
    // Longer ids match too: for the kind live, the prefix s1 removes both "live s1" and "live
    // s10". A Map allows deleting while its keys are walked.
    for (const key of this.#rows.keys()) if (key.startsWith(`${kind} ${prefix}`)) this.#rows.delete(key)
  }

  async clearLive(id: string) {
    this.#rows.delete(`live ${id}`)
  }

  async removeScopes() {
    this.#rows.clear()
  }
}

/**
 * Outboxes over the same store share its rows; without an argument each gets an empty one.
 */
export const memoryOutbox = (store: KeyValueStore = memoryKeyValue()): OutboxStorage => ({
  get: async (key) => store.get(key),
  set: async (key, value) => void store.set(key, value),
  remove: async (key) => store.remove(key),
  // Reads, edits and writes without an await in between, so two changes of a key can't overlap. An
  // edit that returns undefined removes the row. It needs `this`, so it has to be called as a
  // method.
  change(key, edit) {
    const value = edit(store.get(key))
    return value === undefined ? this.remove(key) : this.set(key, value)
  },
  removeAll: async (isOne) => store.keys().filter(isOne).forEach(store.remove),
})

export function memoryFiles(): ConversationSurroundings['keptFiles'] {
  const files = new Map<string, Map<string, KeptFile>>()
  // Makes a draft's map on first use, so the methods below needn't deal with an unknown draft.
  const of = (draft: string) => files.get(draft) ?? files.set(draft, new Map()).get(draft)!
  return {
    load: async (draft) => readRows([...of(draft).values()], readKeptFile),
    // Keeps the stored form, which load passes through readKeptFile, so tests exercise both
    // conversions. A file with a known id replaces the earlier one.
    put: async (draft, file) => void of(draft).set(file.id, keptForm(file)),
    remove: async (draft, id) => void of(draft).delete(id),
  }
}

function memoryVoices(): ConversationSurroundings['voiceDrafts'] {
  const drafts = new Map<string, StoredVoiceDraft>()
  return {
    load: async (key) => drafts.get(key),
    save: async (key, draft) => void drafts.set(key, draft),
    remove: async (key) => void drafts.delete(key),
  }
}

/**
 * Never calls its subscribers: the empty list, marked as errored, is all there will be.
 */
export const noColleagues = {
  subscribe: () => () => {},
  snapshot: () => ({ rows: [], groups: [], loading: false, errored: true, signedOut: false }),
  refreshColleagueList: async () => {},
}

/** The phone, which keeps what it stores from one opening of the conversation to the next. */
export class TestPhone {
  readonly computer = new TestComputer()
  /**
   * Shared with the computer, so one advance moves its delayed answers and the phone's timers
   * together.
   */
  readonly clock = this.computer.clock
  readonly storage = memoryKeyValue()
  outbox = memoryOutbox()
  readonly imageDrafts = new ImageDraftStore(this.storage, null)
  readonly keptFiles = memoryFiles()
  voiceDrafts = memoryVoices()
  readonly mirror = new SessionMirror(
    { account: 'demo', host: 'pc', world: 'code' },
    new MemoryBackend(),
    () => this.clock.now(),
  )
  consent = true
  /**
   * Create wraps this in a function of its own, so a test may flip consent or replace this while a
   * conversation is open.
   */
  consents = async () => this.consent
  /** Tell that the app comes to the front or leaves it. */
  readonly appActive = new Listeners<[boolean]>()
  /**
   * Counted for the phone and not for each conversation, so one that is opened again gets no id
   * that the earlier one used.
   */
  #ids = 0

  constructor() {
    // The cache belongs to its module and outlives a phone; without this a test could begin with
    // the window that another left.
    transcriptWindowCache.delete('demo|pc|code|s1')
    vi.spyOn(console, 'info').mockImplementation(() => {})
    vi.spyOn(console, 'warn').mockImplementation(() => {})
  }

  async open(options: Partial<ConversationOptions> = {}) {
    const conversation = this.create(options)
    const close = conversation.start()
    // Lets the first requests be answered. With a delayMs of 250, though, their answers are still
    // on the way when open returns.
    await this.clock.advance(100)
    return Object.assign(conversation, { close })
  }

  /** A conversation that isn't open yet. */
  create(
    options: Partial<ConversationOptions> = {},
    { ctl = this.computer.ctl, ...more }: Partial<ConversationSurroundings> & { ctl?: ChatController } = {},
  ) {
    // Each conversation gets the same stores, which is how a second one finds what the first has
    // left.
    const { clock, storage, outbox, mirror, imageDrafts, keptFiles, voiceDrafts } = this
    return new ConversationCoordinator(
      ctl,
      { id: 's1', host: 'pc', ...options },
      {
        clock,
        storage,
        outbox,
        mirror,
        imageDrafts,
        keptFiles,
        voiceDrafts,
        newId: () => `id-${++this.#ids}`,
        // A frame comes only when the clock is advanced by 16 ms. This stays the phone's clock
        // even if `more` brings another.
        nextFrame: (action) => clock.after(16, action),
        consents: () => this.consents(),
        onAppActive: this.appActive.add,
        onDraftMove: () => () => {},
        onStorageChange: () => () => {},
        windows: { own: 'only', whenClosed: async () => {}, isAwake: async () => false },
        onOnboardingChanged: () => () => {},
        rosterFor: () => noColleagues,
        ...more,
      },
    )
  }
}

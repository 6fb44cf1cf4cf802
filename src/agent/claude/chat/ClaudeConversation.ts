import { knownAccount } from '#account/knownAccount.ts'
import type { LocalQueueEntry } from '#agent/chat/model.ts'
import { sleep } from '#platform/clock.ts'
import { errorMessage, isLinkDownError, isUnconfirmed, UnconfirmedError } from '#relay/errors.ts'
import { Listeners } from '#shared/Listeners.ts'
import { Store } from '#shared/Store.ts'
import type {
  ClaudeMessage,
  ClaudeModel,
  ClaudeRuntime,
  ClaudeSession,
  ClaudeTranscript,
} from '../claudeSession.ts'
import type { Fate } from './arrivals.ts'
import { ClaudeComputer, type ClaudeController } from './ClaudeComputer.ts'
import { ClaudeOutbox } from './ClaudeOutbox.ts'
import { ClaudeRun } from './ClaudeRun.ts'
import { claudeImagesError } from './claudeImages.ts'
import { appSurroundings, type ClaudeSurroundings } from './claudeSurroundings.ts'
import { DoubtfulMessage, unclearText } from './DoubtfulMessage.ts'
import { FolderTrust } from './FolderTrust.ts'
import { followTurn } from './followTurn.ts'
import { shownMessages } from './shownMessages.ts'

interface ClaudePlace {
  /** The computer that has the session, whichever is selected. */
  device: string
  /** None until the first message has made one. */
  sessionId?: string
  cwd: string
}

interface ClaudeConversationView {
  id?: string
  cwd: string
  session?: ClaudeSession
  messages: readonly ClaudeMessage[]
  isLoaded: boolean
  /** Whether the session takes messages from here. */
  canWrite: boolean
  models: readonly ClaudeModel[]
  /** Why the last message or turn went wrong, not yet translated. */
  error?: string
  /** Why the session couldn't be read, not yet translated. */
  readError?: string
}

interface Turn {
  runId: string
  entry: LocalQueueEntry
  /** The computer has told something of it. */
  isHeard: boolean
  /** What was on the computer before it left: the last message, or all sessions; without that it never did. */
  known?: readonly string[]
}

/** The user changed their mind before anything left. */
class Declined extends Error {}

const againMs = 2000

/** One native session of a computer as its chat shows it, or one that the first message will make. */
export class ClaudeConversation extends Store<ClaudeConversationView> {
  readonly outbox: ClaudeOutbox
  /** The turn that goes on, and what the agent asks. */
  readonly run: ClaudeRun
  /** Whether a new session may work in its folder. */
  readonly trust: FolderTrust
  readonly #computer: ClaudeComputer
  readonly #sent = new Listeners()
  readonly #created = new Listeners<[ClaudeSession]>()
  /** Calls back when the user has sent something and looks for what comes of it. */
  readonly onSent = this.#sent.add
  /** Calls back with the session that the first message has made. */
  readonly onCreated = this.#created.add

  #isOpen = false
  #isWorking = false
  /** What is shown is what the computer has, and nothing runs there. */
  #isCurrent = false
  #turn: Turn | undefined
  readonly #doubtful: DoubtfulMessage

  constructor(
    ctl: ClaudeController,
    { device, sessionId, cwd }: ClaudePlace,
    /** With what a new session is to work. */
    private readonly runtime: () => ClaudeRuntime,
    private readonly around: ClaudeSurroundings = appSurroundings,
  ) {
    const isNew = sessionId === undefined
    super({
      id: sessionId,
      cwd,
      messages: [],
      isLoaded: isNew,
      canWrite: isNew,
      models: [],
    })
    const account = knownAccount(ctl, around.storage)
    this.outbox = new ClaudeOutbox({ account, device, session: sessionId }, around)
    this.#computer = new ClaudeComputer(ctl, device, around.clock)
    this.run = new ClaudeRun(this.#computer, around.clock)
    this.trust = new FolderTrust(this.#computer)
    const { complain, outbox, run } = this
    this.#doubtful = new DoubtfulMessage({
      clock: around.clock,
      complain,
      computer: this.#computer,
      outbox,
      run,
    })
  }

  /** Goes on with what was left here. The answer ends it; a turn goes on without the phone. */
  start() {
    const { draft, queue } = this.outbox.snapshot()
    this.#isOpen = true
    const stops = [
      this.#computer.onBack(() => {
        this.outbox.snapshot().queue.hold(false)
        this.run.passed()
        this.#lookAgain()
      }),
      this.#computer.onTurn((id) => id === this.snapshot().id, this.#lookAgain),
      this.outbox.onQueueArrived(() => this.resume()),
    ]
    void draft.loadImages()
    void queue.loadPictures().then(() => this.#goOn())
    if (this.#isNew()) void this.outbox.takeOver(() => this.#isOpen && this.#isNew()).then(this.#lookAgain)
    this.#lookAgain()
    return () => {
      this.#isOpen = false
      this.trust.answer(false)
      for (const stop of stops) stop()
    }
  }

  #isNew = () => this.snapshot().id === undefined

  #lookAgain = () => {
    this.#isCurrent = false
    void this.#goOn()
  }

  /** Sends what the composer holds, now or when its turn comes. */
  send = async () => {
    const areThere = await this.outbox.snapshot().draft.picturesArrive()
    const { draft, queue } = this.outbox.snapshot()
    if (!this.#isOpen || draft.isEmpty || !areThere) return
    const error = claudeImagesError(draft.snapshot().attachments.map(({ image }) => image))
    if (error) return this.complain(error)
    const isNext = !this.run.snapshot().running && queue.snapshot().entries.length === 0
    this.outbox.add({ isNext })
    this.resume()
    this.#sent.tell()
  }

  /** Says why something can't be done, or that all is well. */
  complain = (error?: string) => this.change({ error })

  /** Lets the queue go on after something went wrong. */
  resume = () => {
    this.complain()
    this.outbox.snapshot().queue.hold(false)
    void this.#goOn()
  }

  /** Sends a message although some of its pictures are gone. */
  sendAsIs = (id: string) => {
    this.outbox.snapshot().queue.moveToFront(id)
    this.resume()
  }

  /** One thing after the other: what the computer has, then the next message. */
  async #goOn() {
    if (this.#isWorking) return
    this.#isWorking = true
    while (this.#isOpen && (await this.#catchUp())) {
      const entry = this.snapshot().canWrite && this.#computer.isThere ? this.outbox.next() : undefined
      if (!entry) break
      await this.#begin(entry)
    }
    this.#isWorking = false
  }

  async #begin(entry: LocalQueueEntry) {
    const turn: Turn = { runId: this.around.newId(), entry, isHeard: false }
    this.#turn = turn
    this.complain()
    this.run.begin(turn.runId, messageOf(entry))
    const hear = (event: unknown) => {
      if (this.#turn !== turn) return
      if (!turn.isHeard) this.outbox.letGo(entry.id)
      turn.isHeard = true
      this.run.take(event)
    }
    try {
      const { id } = this.snapshot()
      if (id === undefined) await this.#makeSession(turn, hear)
      else await this.#continue(id, turn, hear)
      this.run.end()
    } catch (error) {
      this.#fail(turn, error)
    }
    this.#turn = undefined
    this.#isCurrent = false
  }

  async #continue(id: string, turn: Turn, hear: (event: unknown) => void) {
    await this.#agree()
    // The question may have stood for long, and the computer has gone on.
    if (!this.#isCurrent) return this.#giveBack(turn.entry)
    const { cwd, messages } = this.snapshot()
    this.#leave(
      turn,
      messages.slice(-1).map(({ id }) => id),
    )
    await this.#computer.run(id, cwd, promptOf(turn), hear)
    this.outbox.letGo(turn.entry.id)
  }

  async #makeSession(turn: Turn, hear: (event: unknown) => void) {
    const { cwd } = this.snapshot()
    if (!(await this.trust.ensure(cwd))) throw new Declined()
    await this.#agree()
    const sessions = await this.#computer.sessions()
    this.#leave(
      turn,
      sessions.map(({ id }) => id),
    )
    await this.outbox.whileMakingSession(async () => {
      const session = await this.#computer.create(cwd, promptOf(turn), this.runtime(), hear)
      turn.isHeard = true
      this.outbox.letGo(turn.entry.id)
      if (!session) throw new UnconfirmedError('电脑没有说新对话是哪一个')
      this.#adopt(session)
    })
  }

  /** Asked while the message is surely still here: nothing that has left waits for an answer of the user. */
  async #agree() {
    if (!(await this.around.consents()) || !this.#isOpen) throw new Declined()
  }

  #leave(turn: Turn, known: readonly string[]) {
    if (this.run.isStopped || !this.#isOpen) throw new Declined()
    turn.known = known
    this.outbox.leaves(turn.entry.id, known)
  }

  #fail({ entry, known, isHeard }: Turn, error: unknown) {
    // It never left, and is in the hands of whoever opens the chat next.
    if (!known && !this.#isOpen) return
    const isPassing = isLinkDownError(error) || !this.#computer.isThere
    const reason = isPassing ? undefined : errorMessage(error)
    if (isHeard) {
      if (reason) this.complain(reason)
      // What nobody has ended may still go on there.
      if (!isUnconfirmed(error)) this.run.end()
      if (this.snapshot().id !== undefined) return
    }
    if (known && (isHeard || isUnconfirmed(error))) {
      // What has begun never leaves again, even if its session can't be found.
      this.#doubtful.note({ entry, known, reason: isHeard ? (reason ?? unclearText) : reason })
    } else this.#giveBack(entry, error instanceof Declined ? '' : reason)
  }

  /** The message surely didn't begin. */
  #giveBack(entry: LocalQueueEntry, reason?: string) {
    this.run.end()
    this.run.clear()
    if (reason) this.complain(reason)
    // Whoever has left the chat finds it where it is stored.
    if (this.#isOpen) this.outbox.giveBack(entry, { leavesAgain: reason === undefined })
    else this.outbox.forgetDeparture(entry.id)
  }

  #adopt(session: ClaudeSession) {
    this.outbox.moveTo(session.id, { withDraft: this.#isOpen })
    this.change({ id: session.id, cwd: session.cwd || this.snapshot().cwd })
    this.#created.tell(session)
  }

  /** Learns what the computer has, and follows a turn that goes on there; false while it can't be reached. */
  async #catchUp() {
    while (this.#isOpen && !this.#isCurrent) {
      // Noted before anything is awaited: whoever sent it may still hear of it, and then forgets that it left.
      this.#doubtful.noteEarlier({ isNew: this.#isNew() })
      if (!this.#computer.isThere) return false
      this.#isCurrent = true
      const { id, models } = this.snapshot()
      if (models.length === 0) void this.#readModels()
      if (id === undefined ? await this.#findNewSession() : await this.#follow(id)) continue
      this.#isCurrent = false
      if (this.#isOpen && this.#computer.isThere) await sleep(againMs, this.around.clock)
    }
    return this.#isOpen
  }

  async #readModels() {
    const models = await this.#computer.models().catch(() => undefined)
    if (models?.length) this.change({ models })
  }

  /** False when an answer stayed away, so that all has to be asked for again. */
  async #follow(id: string) {
    const before = await this.#read(id)
    if (before === 'unknown' || !this.#isOpen) return false
    if (before === 'refused') return this.#settle('unclear')
    if (!this.run.snapshot().running) this.#show(before)
    const heard = await followTurn(id, {
      computer: this.#computer,
      clock: this.around.clock,
      run: this.run,
      isWanted: () => this.#isOpen,
      onTurn: () => {
        this.complain()
        this.#show(before)
      },
    })
    if (heard === 'unknown' || !this.#isOpen) return false
    if (heard === 'turn') {
      // Its end has to be read, and somebody may have begun another one.
      this.#isCurrent = false
      this.run.end()
      return true
    }
    // A short turn may have been over before anybody listened.
    const isNews = this.#doubtful.isThere || this.run.snapshot().running
    const after = isNews ? await this.#read(id) : before
    if (after === 'unknown' || !this.#isOpen) return false
    if (after === 'refused') return this.#settle('unclear')
    const isSettled = this.#settle(this.#doubtful.fateIn(after.messages))
    this.#show(after)
    return isSettled
  }

  async #read(id: string): Promise<ClaudeTranscript | 'refused' | 'unknown'> {
    try {
      const transcript = await this.#computer.transcript(id)
      this.change({ readError: undefined })
      return transcript
    } catch (error) {
      // Whether the computer can be reached is told elsewhere.
      const isPassing = isLinkDownError(error) || !this.#computer.isThere
      if (!isPassing) this.change({ readError: errorMessage(error), isLoaded: true })
      return isUnconfirmed(error) ? 'unknown' : 'refused'
    }
  }

  /** The transcript takes the place of what was told live. */
  #show({ session, messages }: ClaudeTranscript) {
    const { running, sent } = this.run.snapshot()
    this.run.clear(running && this.#doubtful.fateIn(messages) === 'missing' ? sent : undefined)
    const last = messages.at(-1)
    if (last?.kind === 'run-error' && last.text === this.snapshot().error) this.complain()
    this.change({
      session,
      messages: shownMessages(messages, this.snapshot().messages),
      cwd: session.cwd || this.snapshot().cwd,
      canWrite: session.resumable,
      isLoaded: true,
    })
  }

  /** Nothing runs there, so that it can be told what became of a message; false while it may still arrive. */
  #settle(fate: Fate) {
    if (!this.#doubtful.settle(fate)) return false
    // There may be another one.
    if (this.#doubtful.noteEarlier({ isNew: this.#isNew() })) this.#isCurrent = false
    return true
  }

  /** The computer may have made the session although the phone didn't hear of it. */
  async #findNewSession() {
    const doubtful = this.#doubtful
    if (!doubtful.isThere) return true
    const session = await doubtful.findSession()
    if (!session || !this.#isOpen) return false
    if (typeof session === 'string') return this.#settle(session)
    const { isEarlier } = doubtful
    doubtful.arrived()
    if (!isEarlier) this.#adopt(session)
    this.#isCurrent = false
    return true
  }
}

const promptOf = ({ runId, entry }: Turn) => ({
  prompt: entry.text,
  images: entry.images.map(({ mediaType, dataBase64 }) => ({ mediaType, dataBase64 })),
  runId,
})

const messageOf = ({ id, text, images }: LocalQueueEntry): ClaudeMessage => ({
  id,
  role: 'user',
  text,
  ...(images.length > 0 && { images: [...images] }),
})

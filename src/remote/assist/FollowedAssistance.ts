import { type Clock, systemClock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import { Store } from '#shared/Store.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'
import {
  assistanceRoles,
  isAssistanceAgreed,
  isAssistanceClosed,
  mergeAssistanceSession,
  type RemoteAssistanceSession,
} from './assistanceRecord.ts'
import type { AssistanceRequests, AssistanceStep } from './assistanceRequests.ts'

const pollMs = 3000
/** Whoever has looked away for longer, or slept, may have gone on to something else. */
const promptMs = 60_000

export interface AssistanceView {
  session?: RemoteAssistanceSession | undefined
  /** Why its state couldn't be read just now. */
  error?: string | undefined
  /** What the relay is being asked to do about it. */
  busy?: AssistanceStep | 'connect' | undefined
  /** Why the friend's computer didn't open by itself. */
  openError?: string | undefined
}

export interface AssistanceSurroundings {
  me: string
  requests: Pick<AssistanceRequests, 'read' | 'take'>
  /** Tells whenever something about that session may have changed. */
  onNews: (id: string, listener: () => void) => () => void
  /** Shows the friend's computer; fails with a text for the user. */
  openComputer: (session: RemoteAssistanceSession) => void
  clock?: Clock
  isHidden?: () => boolean
  onSeen?: (listener: () => void) => () => void
}

/** What came of a step: nothing to tell, or why it failed. */
interface AssistanceOutcome {
  error?: string
  /** The friend's computer is on screen now. */
  isOpened?: boolean
}

/** One session, read again and again until it is over, as long as somebody looks. Its card and its sheet share it. */
export class FollowedAssistance extends Store<AssistanceView> {
  readonly #clock: Clock
  readonly #polling: VisiblePolling
  /** Those who show it, with the chat in which they do. */
  readonly #viewers = new Set<{ conv: string }>()
  /** When it was last read while somebody looked. */
  #readAt = Number.NEGATIVE_INFINITY
  #isInSight = false
  /** On this device the user has asked for it. Only one can connect, so it opens by itself on no other. */
  isAskedHere = false
  /** Only the newest answer counts. */
  #turn = 0

  constructor(
    private readonly id: string,
    private readonly around: AssistanceSurroundings,
  ) {
    super({})
    this.#clock = around.clock ?? systemClock
    this.#polling = new VisiblePolling(this.#read, pollMs, around)
  }

  /** For whoever shows it in a chat; the answer ends that. */
  show(conv: string) {
    const viewer = { conv }
    this.#viewers.add(viewer)
    return () => void this.#viewers.delete(viewer)
  }

  protected override whileHeard() {
    const { session } = this.snapshot()
    this.#isInSight = true
    this.#readAt = Number.NEGATIVE_INFINITY
    const stopNews = this.around.onNews(this.id, this.refresh)
    if (!session || !isAssistanceClosed(session)) this.#polling.start()
    return () => {
      this.#isInSight = false
      stopNews()
      this.#polling.stop()
    }
  }

  refresh = () => void this.#polling.look()

  /** Has the relay do something, or asks it whether the friend's computer may be used now. */
  act = async (
    step: AssistanceStep | 'connect',
    conv: string,
    hostDevice?: string,
  ): Promise<AssistanceOutcome> => {
    if (this.snapshot().busy) return {}
    this.change({ busy: step })
    const askedAt = this.#clock.now()
    try {
      const answer = await this.#ask(step, hostDevice)
      if (answer.conv !== conv) throw new Error('请回到双方原始私聊中的邀请处理。')
      const session = this.#learn(answer)
      return { isOpened: this.#isPrompt(askedAt) && this.#openAfter(step, session) }
    } catch (error) {
      this.refresh()
      return { error: errorMessage(error) }
    } finally {
      this.change({ busy: undefined })
    }
  }

  async #ask(step: AssistanceStep | 'connect', hostDevice: string | undefined) {
    const { requests } = this.around
    if (step === 'connect') return requests.read(this.id)
    try {
      return await requests.take(this.id, step, hostDevice)
    } catch (error) {
      // The friend may have agreed a moment before it was taken back.
      if (step !== 'cancel' || !isAssistanceAgreed(await requests.read(this.id))) throw error
      return requests.take(this.id, 'end')
    }
  }

  #isPrompt = (since: number) => this.#clock.now() - since < promptMs

  #openAfter(step: AssistanceStep | 'connect', session: RemoteAssistanceSession) {
    const isMeant = step === 'connect' || step === 'accept'
    const { isController } = assistanceRoles(session, this.around.me)
    if (!isMeant || !isAssistanceAgreed(session) || !isController || !this.#isInSight) return false
    this.around.openComputer(session)
    return true
  }

  #read = async () => {
    const turn = ++this.#turn
    try {
      const session = await this.around.requests.read(this.id)
      if (turn === this.#turn) this.#learn(session)
    } catch (error) {
      if (turn === this.#turn) this.change({ error: errorMessage(error) })
    }
  }

  #learn(next: RemoteAssistanceSession) {
    this.#turn++
    const before = this.#isPrompt(this.#readAt) ? this.snapshot().session : undefined
    const session = mergeAssistanceSession(this.snapshot().session, next)
    this.#readAt = this.#clock.now()
    this.change({ session, error: undefined })
    if (isAssistanceClosed(session)) this.#polling.stop()
    if (before?.state === 'pending' && session.state === 'accepted') this.#openByItself(session)
    return session
  }

  /** The friend has just agreed to what the user had asked for and still looks at. */
  #openByItself(session: RemoteAssistanceSession) {
    const { isController } = assistanceRoles(session, this.around.me)
    const isAtHome = [...this.#viewers].some(({ conv }) => conv === session.conv)
    const isReady = session.hostDevice !== undefined && isAssistanceAgreed(session)
    if (!isController || !this.isAskedHere || !isAtHome || !this.#isInSight || !isReady) return
    try {
      this.around.openComputer(session)
    } catch (error) {
      this.change({ openError: errorMessage(error) })
    }
  }
}

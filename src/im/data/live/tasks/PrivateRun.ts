import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { Reload } from '#shared/sync/Reload.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'
import type { MessagingSignIn } from '../../MessagingSignIn.ts'
import { PerChat } from '../../PerChat.ts'
import type { Surroundings } from '../../surroundings.ts'
import { LiveConvObserver } from './LiveConvObserver.ts'
import { type HostServiceStatus, type PrivateActivity, readPrivateActivity } from './serviceStatus.ts'

const pollMs = 4000
const askMs = 10_000
const dismissed = '提醒已隐藏，原任务状态未改变'

/** The AI colleague or the computer's assistant with whom a private chat is. */
type PrivateActivityTarget = { colleagueId: string } | { host: string }

export interface PrivateRunView {
  /** Missing until the relay has told it once. Its service goes when nobody has confirmed it for a while. */
  activity?: PrivateActivity
  /** The relay couldn't be asked. */
  hasFailed: boolean
}

interface Parts {
  live: Pick<LiveConvObserver, 'note'>
  signIn: Pick<MessagingSignIn, 'ask' | 'ctl'>
  surroundings: Pick<Surroundings, 'clock' | 'isHidden' | 'onSeen'>
}

/** What goes on behind one private AI chat, followed as long as somebody looks at it. */
export class PrivateRun extends Store<PrivateRunView> {
  readonly #reload = new Reload(() => this.#load())
  readonly #polling: VisiblePolling
  #failures = 0
  #observedAt = 0
  #cancelExpiry = () => {}

  constructor(
    readonly conv: string,
    private readonly target: PrivateActivityTarget,
    private readonly parts: Parts,
  ) {
    super({ hasFailed: false })
    this.#polling = new VisiblePolling(this.#reload.refresh, pollMs, parts.surroundings)
  }

  protected override whileHeard() {
    const { signIn } = this.parts
    const stops = [
      signIn.ctl.onIm(({ conv, event }) => {
        if (conv === this.conv && (event === 'message' || event === 'agent-status')) this.refresh()
      }),
    ]
    this.#polling.start()
    return () => {
      for (const stop of stops) stop()
      this.#polling.stop()
    }
  }

  refresh = () => void (this.parts.surroundings.isHidden() || this.#reload.refresh())

  get #path() {
    return `/app/im/${'colleagueId' in this.target ? 'colleague' : 'assistant'}-private`
  }

  async #load() {
    const { live, signIn, surroundings } = this.parts
    const askedAt = surroundings.clock.now()
    const query = new URLSearchParams({ ...this.target, activityVersion: '3' })
    const reply = await signIn.ask('GET', `${this.#path}/activity?${query}`, { timeoutMs: askMs })
    if (!reply) return
    const activity = readPrivateActivity(reply.ok)
    if (!activity) {
      this.#polling.setInterval(Math.min(1000 * 2 ** this.#failures++, pollMs))
      live.note(this.conv, undefined, askedAt)
      this.#dropService()
      return this.change({ hasFailed: true })
    }
    this.#failures = 0
    this.#polling.setInterval(pollMs)
    const { service } = activity
    if (service && service.observedAt < this.#observedAt) return
    if (service) this.#expire(service, askedAt)
    live.note(this.conv, service, askedAt)
    const known = this.snapshot().activity
    this.change({ activity: sameJson(known, activity) ? known : activity, hasFailed: false })
  }

  #expire({ observedAt, validForMs }: HostServiceStatus, askedAt: number) {
    const { clock } = this.parts.surroundings
    this.#observedAt = observedAt
    this.#cancelExpiry()
    this.#cancelExpiry = clock.after(askedAt + validForMs - clock.now(), this.#dropService)
  }

  #dropService = () => {
    const { service, ...activity } = this.snapshot().activity ?? {}
    if (service) this.change({ activity: activity as PrivateActivity })
  }

  /** Asks the computer to take a message out of its queue. */
  withdraw = (taskId: string) =>
    this.#resolve(taskId, 'queue-withdraw-request', {}, ({ status }) => {
      if (status === 'withdrawn') return '待处理部分已撤下，历史执行结果仍未知'
      return status === 'requested' ? '撤下请求已提交，等待原电脑确认' : undefined
    })

  /** Takes the reminder away, and nothing else. */
  dismiss = async (taskId: string) => {
    const outcome = await this.#resolve(taskId, 'resolve', { action: 'dismiss' }, ({ resolution }) =>
      resolution === 'dismissed' ? dismissed : undefined,
    )
    return outcome ?? ((await this.#isGone(taskId)) ? dismissed : undefined)
  }

  /** Browsers follow a request whose line broke with a second one, which finds nothing left to do. */
  async #isGone(taskId: string) {
    await this.#reload.refresh()
    const { activity, hasFailed } = this.snapshot()
    return !hasFailed && activity?.unknownTasks.every(({ id }) => id !== taskId)
  }

  /** The answer says what came of it, to be translated; `undefined` when it failed. */
  async #resolve(
    id: string,
    what: string,
    more: object,
    outcomeOf: (reply: Record<string, unknown>) => string | undefined,
  ) {
    const reply = await this.parts.signIn.ask('POST', `${this.#path}/${what}`, {
      body: {
        ...this.target,
        id,
        ...more,
      },
    })
    const outcome = reply?.ok?.executionState === 'unknown' ? outcomeOf(reply.ok) : undefined
    if (outcome) this.refresh()
    return outcome
  }
}

/** What goes on behind each private AI chat, and which of them are at work. */
export class PrivateRuns {
  readonly live: LiveConvObserver
  readonly #runs: PerChat<PrivateRun>

  constructor(parts: Omit<Parts, 'live'>) {
    this.live = new LiveConvObserver(parts.surroundings.clock)
    this.#runs = new PerChat((key) => {
      const [conv, target] = JSON.parse(key) as [string, PrivateActivityTarget]
      return new PrivateRun(conv, target, { ...parts, live: this.live })
    })
  }

  of = (conv: string, target: PrivateActivityTarget) => this.#runs.of(JSON.stringify([conv, target]))
}

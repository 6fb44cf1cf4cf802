import { askForOfficeLease, type OfficeLease, readOfficeLease } from '#agent/chat/left/officeLease.ts'
import { tr } from '#i18n/locale.ts'
import { isOaSession } from '#people/roster/Roster.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { RelayLinkError } from '#relay/errors.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { emit } from '#shared/events.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { Store } from '#shared/Store.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'

/** The user's way through conversations with colleagues. */
interface ColleagueTab {
  /** The one in sight. */
  shown(): { session: string; host: string } | undefined
  subscribe(listener: () => void): () => void
  open(host: HostRow, session: string): void
  leave(): void
}

interface SpecialistView {
  /** How it stands with the way to the specialist; translated, empty when all is well. */
  notice: string
  /** Nothing may be sent until a computer is found. */
  isBlocked: boolean
  isWaiting: boolean
}

type Ctl = Pick<
  MultiNodeController,
  'account' | 'hosts' | 'httpAuth' | 'onColleagues' | 'onPrimaryChanged' | 'username'
>

const retryMs = 5000
const watchMs = 10_000
const idle: SpecialistView = { notice: '', isBlocked: false, isWaiting: false }

/** The office's own assistant. The conversation with it isn't bound to a computer, and goes on wherever its lease is. */
export class OaSpecialist extends Store<SpecialistView> {
  #tab: ColleagueTab | undefined
  /** Where the conversation was found last. */
  #route: { session: string; host: HostRow } | undefined
  #search: { end: AbortController; isAsked: boolean } | undefined
  /** What was said about a switch of computers; it stays until somebody has read it. */
  #kept = ''
  readonly #polling: VisiblePolling

  constructor(
    private readonly signIn: SignedIn<Ctl>,
    /** Tells the conversation from all others, however it was opened. */
    private readonly isIts: (session: string) => boolean,
    private readonly clock: Clock = systemClock,
  ) {
    super(idle)
    this.#polling = new VisiblePolling(this.#check, watchMs, { clock })
  }

  /** Whether it is this conversation that may go to another computer. */
  isAbout = (session: string) => this.#route?.session === session || this.isIts(session)

  /** Goes along with the conversation for as long as it is open; the answer ends that. */
  follow(tab: ColleagueTab) {
    this.#tab = tab
    const { ctl } = this.signIn
    const polling = this.#polling
    const stops = [
      tab.subscribe(this.#moved),
      ctl.onColleagues(polling.look),
      ctl.onPrimaryChanged(() => {
        this.#route = undefined
        this.cancel()
        void this.#check()
      }),
    ]
    polling.start()
    return () => {
      for (const stop of stops) stop()
      polling.stop()
      this.cancel()
    }
  }

  /** Opens the conversation, as soon as there is a computer for it. */
  open = async (session: string) => {
    if (this.#route?.session !== session) return this.#find(session, true)
    const { host } = this.#route
    this.#tab?.open(this.signIn.ctl.hosts.find(({ device }) => device === host.device) ?? host, session)
    await this.#check()
  }

  cancel = () => {
    this.#search?.end.abort()
    this.#search = undefined
    this.#kept = ''
    this.change(idle)
  }

  /** Nobody waits any longer for the conversation to open. */
  giveUp = () => {
    if (this.#search?.isAsked || !this.#shown()) this.cancel()
  }

  /** What the notice's button does: a conversation in which nothing can be sent is left. */
  dismiss = () => {
    const { isBlocked } = this.snapshot()
    this.cancel()
    if (isBlocked && this.#shown()) this.#tab?.leave()
  }

  /**
   * Whether a message may go to that computer; when the conversation has moved on, it is followed. While nobody can tell
   * it fails as a link does, so that the message waits.
   */
  verify = async (session: string, host: string) => {
    if (!this.isAbout(session)) return true
    const reply = await askForOfficeLease(this.signIn)
    if (reply?.error !== undefined && isUncertain(reply)) throw new RelayLinkError(reply.error)
    const lease = this.#leaseIn(reply, session)
    if (typeof lease === 'string') this.change({ notice: lease })
    if (!lease || typeof lease === 'string') return false
    if (lease.isReady && lease.host === host) return true
    this.change({ isBlocked: true })
    void this.#find(session, false)
    return false
  }

  /** The conversation, while it is in sight. */
  #shown = () => {
    const { session = '' } = this.#tab?.shown() ?? {}
    return session && this.isAbout(session) ? session : undefined
  }

  #moved = () => {
    if (this.#shown()) void this.#check()
    else if (!this.#search?.isAsked) this.cancel()
  }

  #check = async () => {
    const session = this.#shown()
    if (session) await this.#find(session, false)
  }

  /** Looks for the computer until there is one. What nobody asked for gives way, and fails in silence. */
  async #find(session: string, isAsked: boolean) {
    if (this.#search && !isAsked) return
    if (isAsked) {
      this.cancel()
      this.change({ notice: tr('正在连接 OA 专员…'), isWaiting: true })
    }
    const search = { end: new AbortController(), isAsked }
    this.#search = search
    const { signal } = search.end
    for (;;) {
      const lease = await this.#ask(session, signal)
      if (signal.aborted) return
      if (typeof lease !== 'object') {
        this.#search = undefined
        const isTold = lease !== undefined && (isAsked || this.snapshot().isBlocked)
        return this.change({ isWaiting: false, ...(isTold && { notice: lease }) })
      }
      const holder = this.signIn.ctl.hosts.find(({ device, online }) => device === lease.host && online)
      if (lease.isReady && holder) {
        this.#search = undefined
        return this.#arrive(session, holder)
      }
      const notice = lease.host
        ? tr('正在恢复 OA 专员对话，请稍候…')
        : tr('等待在线电脑接管 OA 专员，可取消等待。')
      this.change({ notice, isBlocked: true, isWaiting: true })
      await this.#pause(signal)
      if (signal.aborted) return
    }
  }

  #pause = (signal: AbortSignal) =>
    new Promise<void>((resolve) => {
      const cancel = this.clock.after(retryMs, resolve)
      signal.addEventListener('abort', () => {
        cancel()
        resolve()
      })
    })

  #ask = async (session: string, signal?: AbortSignal) =>
    this.#leaseIn(await askForOfficeLease(this.signIn, signal), session)

  /** Where the conversation is, or why that can't be told; nothing once somebody has signed out. */
  #leaseIn(reply: Answer | undefined, session: string): OfficeLease | string | undefined {
    if (!this.signIn.ctl.httpAuth()) return tr('登录后才能看到你的 AI 同事')
    if (!reply) return
    if (!reply.ok) return reply.error
    const lease = readOfficeLease(reply.ok)
    if (!lease) return tr('无法读取 OA 专员连接状态')
    return lease.colleague.sessionId === session ? lease : tr('OA 专员会话已变化，请重新打开。')
  }

  #arrive(session: string, host: HostRow) {
    const shown = this.#tab?.shown()
    const isHere = shown?.session === session
    if (isHere && shown.host === host.device) {
      this.#route = { session, host }
      return this.change({ ...idle, notice: this.#kept })
    }
    const move = { sessionId: session, from: shown?.host ?? '', to: host.device, hadAttachments: false }
    const handover: typeof move & { failed?: boolean } = move
    if (isHere) emit('tovra:oa-route-draft', handover)
    if (handover.failed) {
      const notice = tr('文字草稿暂存失败，请稍后再切换电脑。')
      return this.change({ notice, isBlocked: true, isWaiting: false })
    }
    this.#route = { session, host }
    this.#tab?.open(host, session)
    this.#kept = handover.hadAttachments ? tr('已切换电脑，文字草稿已保留；未发送的附件请重新选择。') : ''
    this.change({ ...idle, notice: this.#kept })
  }
}

export const oaSpecialistFor = perSignIn(
  (ctl: MultiNodeController, _account, signIn) =>
    new OaSpecialist(signIn, (session) => isOaSession(ctl, session)),
)

import { type Clock, inTime } from '#platform/clock.ts'
import { type Computer, type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { hostCallReadReply } from '#shared/calls/callNotices.ts'
import type { World } from '#shared/hosts/sessionIds.ts'
import { isRecord } from '#shared/records.ts'
import type { CallTaskRunRequest } from '../../engine/coordinatorIo.ts'
import { hostSupportsCallDelivery } from '../../engine/deliveryRecords.ts'
import type { VoiceCallDial } from '../VoiceCallDial.ts'

type CallController = ComputerController &
  Pick<MultiNodeController, 'abortOn' | 'getSessionModel' | 'hosts' | 'runOn' | 'voiceCallUrl' | 'watchHost'>

const infoMs = 5000
const orderMs = 20_000

/** The computer that a call is about, and the session there that does what the user asks for. */
export class CallComputer {
  readonly #computer: Computer
  /** Goes with every order about the session. */
  readonly place: { sessionId: string; world?: World }
  readonly #aborted = new Set<string>()
  #info: Promise<unknown> | undefined

  constructor(
    private readonly ctl: CallController,
    private readonly dial: VoiceCallDial,
    private readonly clock: Clock,
  ) {
    const world = dial.world ?? (dial.cloudCalls ? 'code' : undefined)
    this.place = { sessionId: dial.sessionId, ...(world && { world }) }
    this.#computer = computerOf(ctl, dial.host, world, clock)
  }

  isCurrent = () => this.#computer.isCurrent()

  command: Computer['command'] = (...order) => this.#computer.command(...order)

  get version() {
    return this.ctl.hosts.find(({ device }) => device === this.dial.host)?.version
  }

  /** What it can do, asked for once. */
  info = (): Promise<unknown> => {
    const { world } = this.place
    this.#info ??= this.command('system.info', world ? { world } : {}, infoMs).catch((error: unknown) => {
      this.#info = undefined
      throw error
    })
    return this.#info
  }

  /** Whether it takes the messages of a call; if not, the log is told why. */
  takesDelivery(): Promise<{ takes: boolean; code?: string }> {
    const answer = this.info().then(
      (info) => (hostSupportsCallDelivery(info) ? { takes: true } : { takes: false, code: 'old-host' }),
      () => ({ takes: false, code: 'unread' }),
    )
    return inTime(this.clock, infoMs, answer, { takes: false, code: 'timeout' })
  }

  /** Has the session work on a request; settles when it has. */
  run = (request: CallTaskRunRequest, onEvent: (event: unknown) => void): Promise<unknown> => {
    if (this.#aborted.has(request.runId)) return Promise.resolve({ ok: true, outcome: 'cancelled' })
    const { host, sessionId, cwd, world } = this.dial
    const model = world ? undefined : this.ctl.getSessionModel({ host, sessionId })
    const params = {
      ...request,
      ...this.place,
      callMode: true,
      requireExistingSession: true,
      ...(!world && cwd && { cwd }),
      ...(model && { providerId: model.providerId, model: model.model }),
    }
    return this.ctl.runOn(host, params, onEvent)
  }

  abort = (runId: string) => {
    this.#aborted.add(runId)
    const { sessionId, world = 'code' } = this.place
    if (this.isCurrent()) this.ctl.abortOn(this.dial.host, runId, { holdQueue: false, sessionId, world })
  }

  withdrawDelivery = (id: string) => this.command('agent.withdrawDelivery', { ...this.place, id }, orderMs)

  /** Puts a text into the running turn; the assistant of the computer takes none. */
  get insert() {
    if (this.dial.world === 'workspace') return undefined
    return async (text: string, id: string) => {
      const reply = await this.command('agent.insert', { ...this.place, text, id }, orderMs)
      return isRecord(reply) && reply.inserted === true
    }
  }

  /** Hands over what the computer says of this session's calls, in the form of the service's messages. */
  watch(hear: (message: Record<string, unknown>) => void) {
    const isOurs = ({ sessionId }: { sessionId: string }) => sessionId === this.dial.sessionId
    return this.ctl.watchHost(this.dial.host, {
      call: (announce) => isOurs(announce) && hear({ ...announce, t: 'hostAnnounce' }),
      callRead: (read) => isOurs(read) && hear(hostCallReadReply(read)),
    })
  }
}

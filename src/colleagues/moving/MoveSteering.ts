import type { AiColleague } from '#people/roster/colleague.ts'
import type { ComputerController } from '#relay/hosts/computerOf.ts'
import { sameJson } from '#shared/sameJson.ts'
import { askComputer } from './askComputer.ts'
import {
  isCommitted,
  isUnderWay,
  type MigrationStatus,
  type MoveOrder,
  readMigrationStatus,
} from './migrationStatus.ts'
import { Steering } from './Steering.ts'

/** "idle" is before a move, or after one that came to nothing without the user's doing. */
type MoveStage = 'cancelled' | 'cancelling' | 'done' | 'idle' | 'moving'

export interface MoveValue {
  /** The computer that steers the move. */
  acting: string
  status?: MigrationStatus
  /** Of the move that is under way, or was until now. */
  order?: MoveOrder
  stage: MoveStage
}

/** A colleague's move between two computers of one person: how it stands, with its start and its end. */
export class MoveSteering extends Steering<MoveValue> {
  /** A move that is past its middle is known on its new computer; the old one still steers it. */
  #source: string | undefined

  constructor(
    private readonly ctl: ComputerController,
    private readonly colleague: Pick<AiColleague, 'hostId' | 'id' | 'migration'>,
    /** Has the relay say on which computer the colleague lives. */
    private readonly findHome: () => Promise<string | undefined>,
  ) {
    super(ctl, { acting: colleague.hostId, stage: 'idle' })
    const source = colleague.migration?.sourceHostId
    if (source !== colleague.hostId) this.#source = source
  }

  protected async read() {
    const fromSource = await this.#askSource()
    const { acting } = fromSource ?? this.snapshot().value
    const status = fromSource?.status ?? (await this.#status(acting))
    const hasMoved = await this.#hasMoved(status)
    return (before: MoveValue) => ({
      acting,
      status,
      order: isUnderWay(status) ? orderOf(status) : before.order,
      stage: nextStage(before, status, hasMoved),
    })
  }

  /** Computers go on telling what came of an earlier move, and the same again of another one to that place. */
  async #hasMoved(status: MigrationStatus) {
    const { order, stage, status: former } = this.snapshot().value
    const { result } = status
    if (isUnderWay(status) || !result || result.targetHostId !== order?.targetHostId) return false
    if (!sameJson(result, former?.result)) return true
    return isFollowed(stage) && (await this.findHome()) === result.targetHostId
  }

  protected hasMovedOn({ stage: before }: MoveValue, { stage: after }: MoveValue) {
    return before !== after
  }

  protected override movedOn() {
    void this.findHome().catch(() => {})
  }

  /** Begins a move, or goes on with the one that has stopped. */
  start = (wanted: MoveOrder) =>
    this.act(async () => {
      const { status } = this.snapshot().value
      const order = status && isUnderWay(status) ? orderOf(status) : wanted
      if (!order.targetHostId || !order.cwd) throw new Error('迁移恢复信息不完整，请重新读取。')
      // It may arrive though its answer doesn't.
      this.change({ value: { ...this.snapshot().value, order } })
      await this.#order('migration.start', order, '未收到迁移启动确认，请重新读取状态。')
      return ({ acting, status }) => ({
        acting,
        status: { ...nothingYet, result: status?.result, ...order, pending: true, running: true },
        order,
        stage: 'moving',
      })
    })

  cancel = async () => {
    const { stage, status } = this.snapshot().value
    if (stage !== 'moving' || (status && isCommitted(status))) return false
    return this.act(async () => {
      await this.#order('migration.cancel', {}, '未收到取消确认，请重试。')
      return (value) => ({ ...value, stage: 'cancelling' })
    })
  }

  async #order(action: string, params: object, failure: string) {
    const { acting } = this.snapshot().value
    const { ok } = await askComputer(this.ctl, acting, { action, id: this.colleague.id, ...params })
    if (ok !== true) throw new Error(failure)
  }

  #status = async (host: string) =>
    readMigrationStatus(
      await askComputer(this.ctl, host, { action: 'migration.status', id: this.colleague.id }),
    )

  /** Asked once, as soon as it is there. */
  async #askSource() {
    const source = this.#source
    if (!source || this.ctl.reachOf(source) !== 'there') return undefined
    this.#source = undefined
    const status = await this.#status(source).catch(() => undefined)
    return status?.pending ? { acting: source, status } : undefined
  }
}

const nothingYet = { phase: '', message: '', error: '' }

const orderOf = ({ acknowledgeKbDetach, cwd, includeWorkspace, targetHostId }: MigrationStatus) => ({
  targetHostId,
  cwd,
  includeWorkspace,
  acknowledgeKbDetach,
})

const isFollowed = (stage: MoveStage) => stage === 'moving' || stage === 'cancelling'

/** What a new answer of the computer means after what was known before. */
function nextStage({ stage }: MoveValue, status: MigrationStatus, hasMoved: boolean): MoveStage {
  if (isUnderWay(status)) {
    const hasFailed = status.error !== '' && !status.running
    return stage === 'cancelling' && !hasFailed ? 'cancelling' : 'moving'
  }
  if (hasMoved) return 'done'
  if (!isFollowed(stage)) return stage
  return stage === 'cancelling' && !status.error ? 'cancelled' : 'idle'
}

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
    private readonly onRosterChange: () => void,
  ) {
    super(ctl, { acting: colleague.hostId, stage: 'idle' })
    const source = colleague.migration?.sourceHostId
    if (source !== colleague.hostId) this.#source = source
  }

  protected async read() {
    const fromSource = await this.#askSource()
    const { acting } = fromSource ?? this.snapshot().value
    const status = fromSource?.status ?? (await this.#status(acting))
    return (before: MoveValue) => ({
      acting,
      status,
      order: isUnderWay(status) ? orderOf(status) : before.order,
      stage: nextStage(before, status),
    })
  }

  protected hasMovedOn({ stage: before }: MoveValue, { stage: after }: MoveValue) {
    return before !== after
  }

  protected override movedOn() {
    this.onRosterChange()
  }

  /** Begins a move, or goes on with the one that has stopped. */
  start = (wanted: MoveOrder) =>
    this.act(async () => {
      const { status } = this.snapshot().value
      const order = status && isUnderWay(status) ? orderOf(status) : wanted
      if (!order.targetHostId || !order.cwd) throw new Error('迁移恢复信息不完整，请重新读取。')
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

/** What a new answer of the computer means after what was known before. */
function nextStage(before: MoveValue, status: MigrationStatus): MoveStage {
  const isCancelling = before.stage === 'cancelling'
  if (isUnderWay(status)) {
    const hasFailed = status.error !== '' && !status.running
    return isCancelling && !hasFailed ? 'cancelling' : 'moving'
  }
  if (before.stage !== 'moving' && !isCancelling) return before.stage
  if (isResultOf(before, status, isCancelling)) return 'done'
  return isCancelling && !status.error ? 'cancelled' : 'idle'
}

/** Computers go on telling what came of an earlier move. */
function isResultOf({ order, status }: MoveValue, { result }: MigrationStatus, isCancelling: boolean) {
  if (!result || result.targetHostId !== order?.targetHostId) return false
  return !isCancelling || !sameJson(result, status?.result)
}

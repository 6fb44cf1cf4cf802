import type { ComputerController } from '#relay/hosts/computerOf.ts'
import { guardedJsonRequest } from '#relay/http/guardedJsonRequest.ts'
import { askComputer } from './askComputer.ts'
import {
  actingHost,
  type ColleagueHandover,
  type HandoverRole,
  readColleagueHandover,
  roleOf,
} from './handoverRecord.ts'
import { Steering } from './Steering.ts'
import type { FolderTarget } from './TargetFolder.ts'

interface HandoverValue {
  record?: ColleagueHandover
  /** Which part the viewer has in it. */
  role?: HandoverRole
  /** The relay has told of it since it was opened. */
  isRead: boolean
}

/** One hand-over: how it stands, and what its sender or recipient can do about it. */
export class HandoverSteering extends Steering<HandoverValue> {
  constructor(
    private readonly ctl: ComputerController,
    private readonly id: string,
    /** Tells that the user may have one colleague more or less. */
    private readonly onRosterChange: () => void,
    initial?: ColleagueHandover,
  ) {
    super(ctl, { record: initial, role: initial && roleOf(initial, ctl.account), isRead: false })
  }

  protected async read() {
    const { handover, viewerRole } = await this.#ask('GET')
    const record = readColleagueHandover(handover)
    if (record?.id !== this.id) throw new Error('转交记录暂时无法读取，请重试。')
    const isTold = viewerRole === 'sender' || viewerRole === 'recipient'
    const role = isTold ? viewerRole : roleOf(record, this.ctl.account)
    return () => ({ record, role, isRead: true })
  }

  protected hasMovedOn({ record: before }: HandoverValue, { record: after }: HandoverValue) {
    return before?.state !== after?.state
  }

  protected override movedOn() {
    if (this.snapshot().value.record?.state === 'completed') this.onRosterChange()
  }

  /** The sender takes it back. */
  cancel = () => this.#end('cancel')

  /** The recipient doesn't want it. */
  decline = () => this.#end('decline')

  accept = ({ cwd, hostId }: FolderTarget, name: string) =>
    this.act(async () => {
      const params = { action: 'handover.accept', id: this.id, cwd, targetName: name.trim() }
      const { handover } = await askComputer(this.ctl, hostId, params)
      return this.#taken(handover, '未收到接收确认，请刷新转交状态。')
    })

  /** Has the viewer's computer go on with its part, or try it again. */
  run = () =>
    this.act(async () => {
      const { record, role } = this.snapshot().value
      const host = record && role ? actingHost(record, role) : ''
      const { handover, ok } = await askComputer(this.ctl, host, { action: 'handover.run', id: this.id })
      if (ok !== true && !readColleagueHandover(handover)) throw new Error('未收到重试确认，请刷新转交状态。')
      return (value) => value
    })

  #end = (way: 'cancel' | 'decline') =>
    this.act(async () =>
      this.#taken((await this.#ask('POST', `/${way}`)).handover, '未收到操作确认，请刷新转交状态。'),
    )

  #ask = (method: 'GET' | 'POST', action = '') =>
    guardedJsonRequest(this.ctl, method, `/app/colleague-handovers/${encodeURIComponent(this.id)}${action}`)

  #taken(handover: unknown, failure: string) {
    const record = readColleagueHandover(handover)
    if (!record) throw new Error(failure)
    return (value: HandoverValue) => ({ ...value, record })
  }
}

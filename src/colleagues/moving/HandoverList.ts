/*
 * Reads the account's hand-overs from the relay into one value: the parsed rows, with the account
 * id the relay names or else the controller's own.
 */
import { guardedJsonRequest } from '#relay/http/guardedJsonRequest.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { filledText, readRows } from '#shared/records.ts'
import { type ColleagueHandover, readColleagueHandover } from './handoverRecord.ts'
import { Steering } from './Steering.ts'

interface Listed {
  /** Nothing before the first answer. */
  handovers?: readonly ColleagueHandover[]
  /** The viewer's own id in them. */
  accountId: string
}

/** Every hand-over in which the user has a part. */
export class HandoverList extends Steering<Listed> {
  constructor(private readonly ctl: Pick<MultiNodeController, 'account' | 'httpAuth' | 'username'>) {
    super(ctl, { accountId: ctl.account })
  }

  /**
   * An empty array passes the check, so "no hand-overs" differs from the undefined that stands
   * before the first answer. Anything that is not an array throws, and no function that would
   * replace the value is returned.
   */
  protected async read() {
    const { accountId, handovers } = await guardedJsonRequest(this.ctl, 'GET', '/app/colleague-handovers')
    if (!Array.isArray(handovers)) throw new Error('暂时无法读取交接记录，请刷新重试。')
    return () => ({
      handovers: readRows(handovers, readColleagueHandover),
      accountId: filledText(accountId) ?? this.ctl.account,
    })
  }

  protected hasMovedOn = () => false
}

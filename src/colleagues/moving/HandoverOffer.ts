import { isUnconfirmed } from '#relay/errors.ts'
import type { ComputerController } from '#relay/hosts/computerOf.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import { requestKeys } from '#shared/RequestKeys.ts'
import { askComputer } from './askComputer.ts'
import { type ColleagueHandover, isFinished, readColleagueHandover } from './handoverRecord.ts'
import { Steering } from './Steering.ts'

/** Somebody who is to get a colleague. */
export interface Recipient {
  name: string
  username: string
}

/** Offers a colleague to another person. The value is the hand-over that has come of it. */
export class HandoverOffer extends Steering<ColleagueHandover | undefined> {
  #hasTried = false

  constructor(
    private readonly ctl: ComputerController,
    private readonly colleague: { id: string; hostId: string },
    private readonly keys = requestKeys,
  ) {
    super(ctl, undefined)
  }

  /** A try again tells what came of the one before; whoever begins anew wants another offer if that has ended. */
  send = ({ username }: Recipient) =>
    this.act(async () => {
      const isAgain = this.#hasTried
      this.#hasTried = true
      const record = await this.#offer(username)
      const sent = isFinished(record) && !isAgain ? await this.#offer(username) : record
      return () => sent
    })

  /** Tries for one recipient are one offer, until the computer has said what came of it. */
  async #offer(username: string) {
    const { colleague, ctl } = this
    const offer = await this.keys.begin([accountKeyOf(ctl), 'handover', colleague.id], username)
    const reply = await askComputer(ctl, colleague.hostId, {
      action: 'handover.offer',
      id: offer.key,
      colleagueId: colleague.id,
      recipientUsername: username,
      acknowledgeHistory: true,
    }).catch((error: unknown) => {
      if (!isUnconfirmed(error)) offer.settle()
      throw error
    })
    const record = readColleagueHandover(reply.handover)
    if (!record) throw new Error('未收到转交确认，请重试核实状态。')
    offer.settle()
    return record
  }

  protected read = async () => (sent: ColleagueHandover | undefined) => sent

  protected hasMovedOn = () => false
}

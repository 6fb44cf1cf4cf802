import type { SignedIn } from '#relay/http/signIn.ts'
import { askComputer, type MobilityCtl } from './askComputer.ts'
import type { Choices } from './choices.ts'
import { type ColleagueHandover, readColleagueHandover } from './handoverRecord.ts'
import { Steering } from './Steering.ts'

/** Somebody who is to get a colleague. */
export interface Recipient {
  name: string
  username: string
}

interface Parts {
  ctl: MobilityCtl & SignedIn
  colleague: { id: string; hostId: string }
  choices: Pick<Choices, 'forget' | 'get' | 'set'>
  randomId: () => string
}

/** Offers a colleague to another person. The value is the hand-over that has come of it. */
export class HandoverOffer extends Steering<ColleagueHandover | undefined> {
  constructor(private readonly parts: Parts) {
    super(parts.ctl, undefined)
  }

  /** Tries for one recipient are one offer, however often they are made. What was agreed to was about the one before. */
  choose = ({ name, username }: Recipient) =>
    this.parts.choices.set({ name, username, offerId: this.parts.randomId(), agreed: '' })

  send = () =>
    this.act(async () => {
      const { choices, colleague, ctl } = this.parts
      const { handover } = await askComputer(ctl, colleague.hostId, {
        action: 'handover.offer',
        id: choices.get('offerId') ?? '',
        colleagueId: colleague.id,
        recipientUsername: choices.get('username'),
        acknowledgeHistory: true,
      })
      const record = readColleagueHandover(handover)
      if (!record) throw new Error('未收到转交确认，请重试核实状态。')
      choices.forget()
      return () => record
    })

  protected read = async () => (sent: ColleagueHandover | undefined) => sent

  protected hasMovedOn = () => false
}

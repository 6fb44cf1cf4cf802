import { tr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { isRecord } from '#shared/records.ts'
import { sameJson } from '#shared/sameJson.ts'
import { LostAnswer } from '#shared/sync/LostAnswer.ts'
import type { Organisation } from '../../Organisation.ts'
import { againMs, type Trouble, troubleOf, unconfirmed } from '../../papers/sendOnce.ts'
import { withoutMarks } from '../approval.ts'
import { fetchApprovals, noChoice } from '../centre/ApprovalInbox.ts'
import { fetchApproval } from '../fetchApproval.ts'
import type { FiledForm, LostFiling } from './keptForms.ts'

/** Whether the relay keeps all of this; it may have computed more, and made numbers of typed ones. */
function holds(kept: unknown, sent: unknown): boolean {
  if (Array.isArray(sent))
    return (
      Array.isArray(kept) && kept.length === sent.length && sent.every((item, at) => holds(kept[at], item))
    )
  if (typeof kept === 'number') return kept === Number(sent)
  if (!isRecord(sent)) return sameJson(kept, sent)
  return isRecord(kept) && Object.keys(sent).every((key) => holds(kept[key], sent[key]))
}

interface Parts {
  organisation: Pick<Organisation, 'ask' | 'id'>
  /** The id of the kind. */
  type: string
  /** What was sent before the page was loaded anew. */
  lost?: LostFiling | undefined
  /** Stores what is on its way, and nothing once its end is certain. */
  keep: (lost: LostFiling | undefined) => void
}

/** Files an approval once: when an answer got lost, the approvals that the user has filed tell whether it arrived. */
export class Filing {
  readonly #sending: LostAnswer<LostFiling['what']>

  constructor(private readonly parts: Parts) {
    const { keep, lost } = parts
    this.#sending = new LostAnswer({ keep, lost, find: this.#find })
  }

  /** Answers with what went wrong. */
  async send(filed: FiledForm): Promise<Trouble | undefined> {
    const { organisation, type } = this.parts
    const arrived = await this.#sending.arrived().catch(() => null)
    if (arrived === null) return unconfirmed()
    if (arrived) {
      const { sentAt, ...sent } = arrived
      const isSame = sameJson(sent, filed) && systemClock.now() - sentAt < againMs
      return isSame ? undefined : { text: tr('之前的申请已经提交。再次提交会创建新单。') }
    }
    // No screen lists them, and two that are alike are nothing unusual.
    const earlier = await this.#mine().catch((error: Error) => error)
    if (earlier instanceof Error) return { text: earlier.message }
    const body = { org: organisation.id, type, ...filed }
    const file = () => organisation.ask('POST', '/app/oa/approvals', { body })
    const answer = await this.#sending.send({ what: { ...filed, sentAt: systemClock.now() }, earlier }, file)
    if (!answer) return { text: '' }
    if (!answer.ok) return troubleOf(answer)
  }

  /** The first new one that holds what was sent. */
  #find = async ({ earlier, what }: LostFiling) => {
    const { organisation } = this.parts
    for (const id of await this.#mine()) {
      if (earlier.includes(id)) continue
      const found = await fetchApproval(organisation, id)
      if (found?.error) throw new Error(found.error)
      if (holds(found?.approval?.form, withoutMarks(what.form))) return [id]
    }
    return []
  }

  async #mine() {
    const { organisation, type } = this.parts
    const page = await fetchApprovals(organisation, { ...noChoice, box: 'mine', type })
    return (page?.rows ?? []).map(({ id }) => id)
  }
}

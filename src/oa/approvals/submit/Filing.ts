import { tr } from '#i18n/locale.ts'
import type { FormValues } from '#shared/office/computedFields.ts'
import { isUncertain } from '#shared/RequestKeys.ts'
import { isRecord } from '#shared/records.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { Organisation } from '../../Organisation.ts'
import { unconfirmedText } from '../../papers/sendOnce.ts'
import { fetchApprovals, noChoice } from '../centre/ApprovalInbox.ts'
import { fetchApproval } from '../fetchApproval.ts'
import type { LostFiling } from './keptForms.ts'

interface FiledForm {
  form: FormValues
  /** Only where whoever files it chooses them. */
  approvers?: readonly string[]
}

/** Without an error it was of no more use: somebody has signed out. */
type Outcome = { isFiled: true } | { isFiled: false; error: string }

const filed: Outcome = { isFiled: true }
const failed = (error: string): Outcome => ({ isFiled: false, error })
const unconfirmed = (error?: string) => failed(unconfirmedText(error))

/** Whether the relay keeps all of this; it may have computed more. */
function holds(kept: unknown, sent: unknown): boolean {
  if (Array.isArray(sent))
    return (
      Array.isArray(kept) && kept.length === sent.length && sent.every((item, at) => holds(kept[at], item))
    )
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
  #lost: LostFiling | undefined

  constructor(private readonly parts: Parts) {
    this.#lost = parts.lost
  }

  async send({ approvers, form }: FiledForm): Promise<Outcome> {
    const { organisation, type } = this.parts
    let earlier: readonly string[]
    try {
      earlier = await this.#mine()
      if (this.#lost && (await this.#hasArrived(this.#lost))) {
        const isSame = sameJson(this.#lost.form, form)
        this.#settle()
        return isSame ? filed : failed(tr('之前的申请已经提交。再次提交会创建新单。'))
      }
    } catch (error) {
      return this.#lost ? unconfirmed() : failed((error as Error).message)
    }
    this.#lost = { form, earlier }
    this.parts.keep(this.#lost)
    const body = { org: organisation.id, type, form, ...(approvers && { approvers }) }
    const answer = await organisation.ask('POST', '/app/oa/approvals', { body })
    if (!answer) return failed('')
    if (answer.ok || !isUncertain(answer)) {
      this.#settle()
      return answer.ok ? filed : failed(answer.error || tr('操作未成功，请重试'))
    }
    if (!(await this.#hasArrived(this.#lost).catch(() => false))) return unconfirmed(answer.error)
    this.#settle()
    return filed
  }

  #settle() {
    this.#lost = undefined
    this.parts.keep(undefined)
  }

  async #hasArrived({ earlier, form }: LostFiling) {
    const { organisation } = this.parts
    for (const id of await this.#mine()) {
      if (earlier.includes(id)) continue
      const found = await fetchApproval(organisation, id)
      if (found?.error) throw new Error(found.error)
      if (holds(found?.approval?.form, form)) return true
    }
    return false
  }

  async #mine() {
    const { organisation, type } = this.parts
    const page = await fetchApprovals(organisation, { ...noChoice, box: 'mine', type })
    return (page?.rows ?? []).map(({ id }) => id)
  }
}

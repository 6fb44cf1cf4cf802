import { tr } from '#i18n/locale.ts'
import type { FormValues } from '#shared/office/computedFields.ts'
import { isUncertain } from '#shared/RequestKeys.ts'
import { isRecord } from '#shared/records.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { Organisation } from '../../Organisation.ts'
import { fetchApprovals, noChoice } from '../centre/ApprovalInbox.ts'
import { fetchApproval } from '../fetchApproval.ts'

interface FiledForm {
  form: FormValues
  /** Only where whoever files it chooses them. */
  approvers?: readonly string[]
}

/** Without an error it was of no more use: somebody has signed out. */
type Outcome = { isFiled: true } | { isFiled: false; error: string }

const filed: Outcome = { isFiled: true }
const failed = (error: string): Outcome => ({ isFiled: false, error })

/** Whether the relay keeps all of this; it may have computed more. */
function holds(kept: unknown, sent: unknown): boolean {
  if (Array.isArray(sent))
    return (
      Array.isArray(kept) && kept.length === sent.length && sent.every((item, at) => holds(kept[at], item))
    )
  if (!isRecord(sent)) return sameJson(kept, sent)
  return isRecord(kept) && Object.keys(sent).every((key) => holds(kept[key], sent[key]))
}

/** Files an approval once: when an answer got lost, the approvals that the user has filed tell whether it arrived. */
export class Filing {
  /** What the user had filed before. */
  #earlier: ReadonlySet<string> | undefined
  /** Sent, and nobody knows whether it arrived. */
  #lost: FormValues | undefined

  constructor(
    private readonly organisation: Pick<Organisation, 'ask' | 'id'>,
    private readonly type: string,
  ) {}

  async send({ approvers, form }: FiledForm): Promise<Outcome> {
    try {
      this.#earlier ??= new Set(await this.#mine())
      if (this.#lost && (await this.#hasArrived(this.#lost))) {
        const isSame = sameJson(this.#lost, form)
        this.#lost = undefined
        this.#earlier = undefined
        return isSame ? filed : failed(tr('之前的申请已经提交。再次提交会创建新单。'))
      }
    } catch (error) {
      return this.#lost ? this.#unconfirmed() : failed((error as Error).message)
    }
    const body = { org: this.organisation.id, type: this.type, form, ...(approvers && { approvers }) }
    const answer = await this.organisation.ask('POST', '/app/oa/approvals', { body })
    if (!answer) return failed('')
    if (answer.ok) return filed
    if (!isUncertain(answer)) return failed(answer.error || tr('操作未成功，请重试'))
    this.#lost = form
    const hasArrived = await this.#hasArrived(form).catch(() => false)
    return hasArrived ? filed : this.#unconfirmed(answer.error)
  }

  #unconfirmed = (error = '') =>
    failed(`${error} ${tr('结果未确认，请关闭后刷新核实，不要重复保存。')}`.trim())

  async #hasArrived(form: FormValues) {
    for (const id of await this.#mine()) {
      if (this.#earlier?.has(id)) continue
      const found = await fetchApproval(this.organisation, id)
      if (found?.error) throw new Error(found.error)
      if (holds(found?.approval?.form, form)) return true
    }
    return false
  }

  async #mine() {
    const page = await fetchApprovals(this.organisation, { ...noChoice, box: 'mine', type: this.type })
    return (page?.rows ?? []).map(({ id }) => id)
  }
}

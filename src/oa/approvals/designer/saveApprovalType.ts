import { tr } from '#i18n/locale.ts'
import type { Refusal } from '#relay/http/askRelay.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { OaApprovalType } from '../../approvalType.ts'
import type { Organisation } from '../../Organisation.ts'
import {
  type Abilities,
  type ApprovalTypeDraft,
  toTypeDraft,
  toTypeWrite,
  validateTypeDraft,
} from './typeDraft.ts'

const mostTypes = 50

const pathOf = ({ id }: OaApprovalType) => `/app/oa/types/${encodeURIComponent(id)}`

/** Whether a request without a clear answer was carried out, as the list of kinds tells. */
async function isDone(
  organisation: Organisation,
  answer: Refusal,
  shows: (types: readonly OaApprovalType[]) => boolean,
) {
  // A name that is taken may be so by an earlier try; a kind that is gone, too.
  if (!isUncertain(answer) && answer.status !== 409 && answer.status !== 404) return false
  await organisation.reloadTypes()
  const { typeList, types } = organisation.snapshot()
  return !typeList.error && shows(types)
}

const failure = (answer: Refusal) => answer.error || tr('操作未成功，请重试')

interface Design {
  draft: ApprovalTypeDraft
  /** The kind that is edited; a new one without it. */
  initial?: OaApprovalType | undefined
  abilities: Abilities
}

/** Answers with why it failed, which is empty when that shows anyway, or with nothing when it is saved. */
export async function saveApprovalType(organisation: Organisation, { abilities, draft, initial }: Design) {
  const problem = validateTypeDraft(draft, abilities.formV2)
  if (problem) return problem
  const body = toTypeWrite(draft, abilities)
  const isIt = (type: OaApprovalType) =>
    (!initial || type.id === initial.id) && sameJson(toTypeWrite(toTypeDraft(type), abilities), body)
  if (organisation.snapshot().typeList.isLoading) {
    await organisation.reloadTypes()
    const { typeList, types } = organisation.snapshot()
    if (typeList.error) return typeList.error
    // Somebody else has just changed it, which the editor shows.
    if (initial && !types.some((type) => sameJson(type, initial))) return ''
  }
  const { types } = organisation.snapshot()
  // An earlier try has made it, perhaps before the app was started anew.
  if (!initial && types.some(isIt)) return
  if (!initial && types.length >= mostTypes) return tr('启用的审批类型最多 50 个')
  const answer = initial
    ? await organisation.ask('PATCH', pathOf(initial), { body })
    : await organisation.ask('POST', `${organisation.path}/types`, { body })
  if (!answer) return ''
  if (answer.ok) return
  return (await isDone(organisation, answer, (types) => types.some(isIt))) ? undefined : failure(answer)
}

/** Takes a kind out of use, and answers as `saveApprovalType` does. */
export async function disableApprovalType(organisation: Organisation, type: OaApprovalType) {
  const answer = await organisation.ask('DELETE', pathOf(type))
  if (!answer) return ''
  if (answer.ok) return
  const isGone = (types: readonly OaApprovalType[]) => types.every(({ id }) => id !== type.id)
  return (await isDone(organisation, answer, isGone)) ? undefined : failure(answer)
}

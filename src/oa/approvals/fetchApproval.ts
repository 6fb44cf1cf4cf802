import { tr } from '#i18n/locale.ts'
import type { Organisation } from '../Organisation.ts'
import { type OaApproval, readApproval } from './approval.ts'

export type Fetched = { approval: OaApproval; error?: undefined } | { approval?: undefined; error: string }

type Asked = Pick<Organisation, 'ask' | 'id'>

export const approvalPath = (id: string) => `/app/oa/approvals/${encodeURIComponent(id)}`

/** An approval as it is now, or why it can't be shown here; nothing once somebody has signed out. */
export async function fetchApproval(
  { ask, id: org }: Asked,
  id: string,
  signal?: AbortSignal,
  /** Said when the relay doesn't tell why. */
  trouble = '审批详情暂时无法加载',
): Promise<Fetched | undefined> {
  const reply = await ask('GET', approvalPath(id), { signal })
  if (!reply) return
  const approval = readApproval(reply.ok)
  const isIt = approval?.id === id && (approval.org === undefined || approval.org === org)
  return isIt ? { approval } : { error: reply.error || tr(trouble) }
}

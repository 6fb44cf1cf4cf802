/*
 * Works out which screen holds the conversation of an attention item and shows it there. For a
 * workspace session the id alone decides between phone and assistant; for a code session the
 * computer is asked for its lists. The host must be online and isCurrent true at the start and
 * again after that request, otherwise nothing opens and the caller gets false.
 */
import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import type { AttentionItem } from '#shared/hosts/attentionItems.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { isPhoneSessionId, isPlainWorkspaceSessionId } from '#shared/hosts/sessionIds.ts'
import { isRecord } from '#shared/records.ts'
import { openRoom } from '#ui/rooms.ts'
import type { TabNavigator } from '../tabs/TabNavigator.ts'
import { findHost } from './openRoute.ts'

const timeoutMs = 8000

interface Computers extends ComputerController {
  readonly hosts: readonly HostRow[]
  readonly moduleHosts: readonly HostRow[]
  readonly status: string
}

type AttentionTarget = {
  kind: 'assistant' | 'computer' | 'colleague' | 'phone'
  host: HostRow
  session: string
}

/** Where the conversation is that a request belongs to; nothing when it can't be shown. */
async function resolveAttentionTarget(
  ctl: Computers,
  device: string,
  { world, sessionId: session }: AttentionItem,
  isCurrent: () => boolean,
): Promise<AttentionTarget | undefined> {
  const isCloud = isCloudHostId(device)
  // A cloud host only has to be online itself; for a computer the controller's own status must be
  // online too.
  const there = () => {
    const host = findHost(ctl, device)
    return isCurrent() && host?.online && (isCloud || ctl.status === 'online') ? host : undefined
  }
  const host = there()
  if (!host || !session) return undefined
  if (world === 'workspace' && isPhoneSessionId(session)) return { kind: 'phone', host, session }
  if (world === 'workspace')
    return isPlainWorkspaceSessionId(session) ? { kind: 'assistant', host, session } : undefined
  if (world !== 'code') return undefined
  const computer = computerOf(ctl, device, 'code')
  // A list that fails or isn't an array counts as empty, so the other list can still supply the
  // session.
  const sessions = (params: object) =>
    computer.command('sessions.list', params, timeoutMs).then(
      (rows) => (Array.isArray(rows) ? rows.filter(isRecord) : []),
      () => [],
    )
  const lists = await Promise.all([sessions({}), sessions({ colleagues: 'only' })])
  const rows = lists.flat().filter(({ id }) => id === session)
  // The host may have gone, or the request may be out of date, after up to 8 seconds of waiting,
  // so the row is looked up afresh and the fresh one is returned.
  const still = there()
  if (!still || rows.length === 0) return undefined
  // One row with a colleagueId is enough, whichever list it came from.
  const isColleague = rows.some(({ colleagueId }) => colleagueId)
  return { kind: isColleague ? 'colleague' : 'computer', host: still, session }
}

/** Shows the conversation; false when it can't be shown. */
export async function openAttentionTarget(
  ctl: Computers,
  navigator: Pick<TabNavigator, 'openAssistant' | 'openComputer' | 'openColleague'>,
  device: string,
  item: AttentionItem,
  isCurrent: () => boolean,
) {
  const target = await resolveAttentionTarget(ctl, device, item, isCurrent)
  if (!target) return false
  const { kind, host, session } = target
  if (kind === 'assistant') navigator.openAssistant(host, session)
  else if (kind === 'phone') openRoom({ room: 'phoneControl', host: device, sessionId: session })
  else if (kind === 'computer') navigator.openComputer(host, session)
  else navigator.openColleague(host, session)
  return true
}

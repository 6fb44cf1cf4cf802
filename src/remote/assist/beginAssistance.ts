import { accountKeyOf } from '#relay/http/requests.ts'
import type { LateController } from '#relay/http/SignedIn.ts'
import { type AssistanceDirection, assistanceRoles, isAssistanceClosed } from './assistanceRecord.ts'
import { assistanceRequests } from './assistanceRequests.ts'

/** No look at the relay takes so long: the phone has slept since the tap, and the friend may be asleep by now. */
const promptMs = 60_000

interface Wish {
  /** The friend's account. */
  to: string
  direction: AssistanceDirection
  /** The user's computer that an invitation shares. */
  hostDevice?: string | undefined
}

/**
 * Begins a session with a friend. `latestId` is the last one of which the chat tells: where that is the one that is wanted
 * now, the friend isn't asked twice. After a failure, whose answer may have been lost, the friend may have agreed to it;
 * otherwise one that can't be read is no obstacle.
 */
export async function beginAssistance(
  ctl: LateController,
  { direction, hostDevice, to }: Wish,
  latestId: string | undefined | Promise<string | undefined>,
  hasFailed = true,
) {
  const askedAt = Date.now()
  const requests = assistanceRequests(ctl)
  const id = await latestId
  const found = id ? requests.find(id) : undefined
  const latest = await (hasFailed ? found : found?.catch(() => undefined))
  const isWanted =
    latest &&
    (hasFailed ? !isAssistanceClosed(latest) : latest.state === 'pending') &&
    latest.expiresAt > Date.now() &&
    latest.direction === direction &&
    // Whoever accepts a request chooses the computer, which may have happened by now.
    (direction === 'request' || latest.hostDevice === hostDevice) &&
    assistanceRoles(latest, accountKeyOf(ctl)).isCreator
  if (isWanted) return latest
  if (Date.now() - askedAt > promptMs) throw new Error('操作未成功，请重试')
  return requests.create(to, direction, hostDevice)
}

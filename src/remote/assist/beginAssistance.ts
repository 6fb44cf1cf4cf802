import { accountKeyOf } from '#relay/http/requests.ts'
import type { LateController } from '#relay/http/SignedIn.ts'
import { type AssistanceDirection, assistanceRoles, isAssistanceClosed } from './assistanceRecord.ts'
import { assistanceRequests } from './assistanceRequests.ts'

interface Wish {
  /** The friend's account. */
  to: string
  direction: AssistanceDirection
  /** The user's computer that an invitation shares. */
  hostDevice?: string | undefined
}

/**
 * Begins a session with a friend. After a lost answer `begunId` is the last session of which the chat tells: where that
 * is the one that is wanted now, the friend isn't asked twice.
 */
export async function beginAssistance(
  ctl: LateController,
  { direction, hostDevice, to }: Wish,
  begunId: string | undefined,
) {
  const requests = assistanceRequests(ctl)
  const begun = begunId && (await requests.find(begunId))
  const isWanted =
    begun &&
    !isAssistanceClosed(begun) &&
    begun.direction === direction &&
    // Whoever accepts a request chooses the computer, which may have happened by now.
    (direction === 'request' || begun.hostDevice === hostDevice) &&
    assistanceRoles(begun, accountKeyOf(ctl)).isCreator
  return isWanted ? begun : requests.create(to, direction, hostDevice)
}

import { accountKeyOf } from '#relay/http/requests.ts'
import type { LateController } from '#relay/http/SignedIn.ts'
import {
  type AssistanceDirection,
  assistanceRoles,
  isAssistanceClosed,
  type RemoteAssistanceSession,
} from './assistanceRecord.ts'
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

/** Finds the last session of which the chat tells, leaving out this one. */
export type FindLatestAssistance = (besides?: string) => Promise<string | undefined>

/**
 * Begins a session with a friend. Where the latest one is the one that is wanted now, the friend isn't asked twice. After
 * a failure, whose answer may have been lost, the friend may have agreed to it; otherwise one that can't be read is no
 * obstacle.
 */
export async function beginAssistance(
  ctl: LateController,
  { direction, hostDevice, to }: Wish,
  latestId: FindLatestAssistance,
  hasFailed = true,
) {
  const askedAt = Date.now()
  const requests = assistanceRequests(ctl)
  const isSame = (session: RemoteAssistanceSession) =>
    session.direction === direction &&
    // Whoever accepts a request chooses the computer, which may have happened by now.
    (direction === 'request' || session.hostDevice === hostDevice) &&
    assistanceRoles(session, accountKeyOf(ctl)).isCreator
  const id = await latestId()
  const found = id ? requests.find(id) : undefined
  const latest = await (hasFailed ? found : found?.catch(() => undefined))
  const isWanted =
    latest && (hasFailed ? !isAssistanceClosed(latest) : latest.state === 'pending') && isSame(latest)
  if (isWanted) return latest
  if (Date.now() - askedAt > promptMs) throw new Error('操作未成功，请重试')
  const session = await requests.create(to, direction, hostDevice)
  /** Browsers repeat a request whose line broke, and the friend is asked twice. */
  const cancelTwin = async () => {
    const id = await latestId(session.id)
    const twin = id ? await requests.find(id) : undefined
    if (twin?.state === 'pending' && isSame(twin) && session.expiresAt - twin.expiresAt < promptMs)
      await requests.take(twin.id, 'cancel')
  }
  cancelTwin().catch(() => {})
  return session
}

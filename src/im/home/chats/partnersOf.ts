/*
 * Reads who a chat can be with from the controller at the moment of the call, keeping nothing
 * between calls.
 */
import { nextHostsState } from '#hosts/list/useHosts.ts'
import { knownColleagues, rosterFor } from '#people/roster/Roster.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { Partners } from './chatEntries.ts'

/** The AIs that the user's chats can be with just now. */
export function partnersOf(ctl: MultiNodeController): Partners {
  // Undefined hosts or clouds mean that the answer isn't there yet, while an empty cloud list
  // still gives an empty array.
  const { listed } = ctl.cloud
  return {
    colleagues: knownColleagues(rosterFor(ctl).snapshot()),
    hosts: nextHostsState('awaited', ctl) === 'settled' ? ctl.hosts : undefined,
    clouds: listed && Array.from(listed.values(), ({ identity }) => ({ device: identity.hostDeviceId })),
  }
}

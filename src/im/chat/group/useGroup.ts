import { sameAccount } from '#shared/account/names.ts'
import { useStore } from '#ui/useStore.ts'
import { groupRoleOf } from '../../data/groups/groupRecord.ts'
import { textForGroup } from '../../data/outbox/finishMessage.ts'
import { useIm } from '../../Im.ts'
import { useConv } from '../ChatContext.ts'

/** The open group, and what its user may do there. */
export function useGroup() {
  const { messaging } = useIm()
  const { me } = messaging.signIn
  const group = messaging.groups.of(useConv())
  const { info, hasFailed, isGone } = useStore(group)
  const role = info && groupRoleOf(info, me)
  const hasOwnAgent = info?.agents.some(({ owner }) => sameAccount(owner, me)) ?? false
  return {
    group,
    info,
    hasFailed,
    isGone,
    me,
    role,
    isOwner: role === 'owner',
    mayEdit: role === 'owner' || role === 'admin',
    /** Somebody may be removed. */
    mayRemove: role === 'owner' || role === 'admin' || hasOwnAgent,
    hasOwnAgent,
    /** Words for its members, without the user's own names for them. */
    forMembers: (text: string) => textForGroup(messaging, group.conv, text),
  }
}

import { repeated } from '#shared/text/repeated.ts'
import type { AttendanceMemberStats } from './report.ts'

type Named = Pick<AttendanceMemberStats, 'realName' | 'username'>

/** Those who bear one name have their accounts behind it: what is counted here is paid by. */
export function toldApart<Member extends Named>(members: readonly Member[]): Member[] {
  const shared = repeated(members.map(({ realName }) => realName))
  return members.map((member) => {
    const { realName, username } = member
    return realName && username && shared.has(realName)
      ? { ...member, realName: `${realName} (${username})` }
      : member
  })
}

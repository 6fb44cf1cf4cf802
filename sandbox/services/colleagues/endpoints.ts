/*
 * Lets phones arrange the colleagues of an account: list, pin, group and remove them, and manage
 * the groups. Colleagues live in lists per computer, which rosterOf joins, while groups are kept
 * per account, and a colleague refers to its group only by id. Changes to a colleague are followed
 * by a "colleagues" push through the relay. The last endpoints tell which computer holds the
 * office's assistant and name an assistant for each computer.
 */
import { randomUUID } from 'node:crypto'
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { anyText, flag, object, oneOf, optional, text } from '../../core/shape.ts'
import { colleagueGroupsOf, removeColleague, rosterOf, specialistOf } from './state.ts'

const longestGroupName = 24

/**
 * Searches the joined roster, so it finds colleagues on computers and in the cloud alike, and
 * returns the stored object, which handlers change in place.
 */
function colleagueOf({ account, path, say }: SignedInVisit<unknown, unknown>) {
  const colleague = rosterOf(account).find(({ id }) => id === path.id)
  if (!colleague) throw new Decline(404, say('没有这位同事', 'No such colleague'), 'colleague_unknown')
  return colleague
}

function groupOf({ account, path, say }: SignedInVisit<unknown, unknown>) {
  const group = colleagueGroupsOf(account).find(({ id }) => id === path.id)
  if (!group) throw new Decline(404, say('没有这个分组', 'No such group'), 'group_unknown')
  return group
}

function checkName({ account, say }: SignedInVisit<unknown, unknown>, name: string) {
  // Spreading counts code points, not UTF-16 units, so an emoji such as 🌾 counts as 1 where length
  // would give 2. A name of 24 passes and one of 25 is declined.
  if ([...name].length > longestGroupName)
    throw new Decline(400, say('分组名太长', 'This name is too long'), 'name_invalid')
  // Names are compared exactly, so two that differ only in case can stand side by side.
  if (colleagueGroupsOf(account).some((group) => group.name === name))
    throw new Decline(409, say('已有同名分组', 'There is a group of this name'), 'name_taken')
}

export const colleagueEndpoints: Endpoints = {
  'GET /app/colleagues': signedIn({}, ({ account }) => ({
    colleagues: rosterOf(account).map(({ skills: _, ...colleague }) => colleague),
    groups: colleagueGroupsOf(account),
  })),

  'PATCH /app/colleagues/:id': signedIn(
    { body: object({ pinned: optional(flag), groupId: optional(anyText) }) },
    (visit) => {
      const { account, body, say, world } = visit
      const colleague = colleagueOf(visit)
      // A missing field leaves the pin as it is, true stamps the present time, and false clears
      // it.
      if (body.pinned !== undefined) colleague.pinnedAt = body.pinned ? world.clock.now() : undefined
      if (body.groupId !== undefined) {
        // Only a non-empty id has to belong to a group; an empty one is stored without a lookup
        // and leaves the colleague in no group.
        if (body.groupId && !colleagueGroupsOf(account).some(({ id }) => id === body.groupId))
          throw new Decline(404, say('没有这个分组', 'No such group'), 'group_unknown')
        colleague.groupId = body.groupId
      }
      world.relay.push(account, { t: 'colleagues' })
    },
  ),

  'DELETE /app/colleagues/:id': signedIn({}, (visit) => {
    const { account, world } = visit
    removeColleague(account, colleagueOf(visit))
    world.relay.push(account, { t: 'colleagues' })
  }),

  'GET /app/colleague-groups': signedIn({}, ({ account }) => ({ groups: colleagueGroupsOf(account) })),

  'POST /app/colleague-groups': signedIn({ body: object({ name: text }) }, (visit) => {
    const { account, body, world } = visit
    checkName(visit, body.name)
    const groups = colleagueGroupsOf(account)
    const group = { id: randomUUID(), name: body.name, position: groups.length, updatedAt: world.clock.now() }
    groups.push(group)
    return { group }
  }),

  'PATCH /app/colleague-groups/:id': signedIn({ body: object({ name: text }) }, (visit) => {
    // Found first, so an unknown id gives 404 before the name is looked at.
    const group = groupOf(visit)
    checkName(visit, visit.body.name)
    // The id stays the same, so colleagues remain in the group when it is renamed.
    Object.assign(group, { name: visit.body.name, updatedAt: visit.world.clock.now() })
    return { group }
  }),

  'DELETE /app/colleague-groups/:id': signedIn({}, (visit) => {
    const groups = colleagueGroupsOf(visit.account)
    const group = groupOf(visit)
    groups.splice(groups.indexOf(group), 1)
    // Without this, colleagues would keep the id of a group that is gone.
    for (const colleague of rosterOf(visit.account))
      if (colleague.groupId === group.id) colleague.groupId = ''
  }),

  'GET /app/colleagues/oa/session': signedIn({ query: object({ metadata: oneOf('1') }) }, ({ account }) => {
    const { id, lease, sessionId } = specialistOf(account)
    // While there is no lease, no device matches, so ready is false. With one, ready also needs
    // that computer to be online.
    const holder = account.computers.find(({ device }) => device === lease?.hostId)
    return {
      colleague: { id, kind: 'oa', name: 'OA 专员', title: '', hostId: lease?.hostId ?? '', sessionId },
      ready: holder?.online === true,
      ...(lease && { lease }),
    }
  }),

  'GET /app/im/assistant-private/profiles': signedIn({}, ({ account }) => ({
    profiles: account.computers.map(({ device }) => ({ hostId: device, name: '你的助理' })),
  })),
}

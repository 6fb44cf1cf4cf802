/*
 * Hands the conversation with the office's assistant to a chosen computer. The old holder's
 * messages are read first, then its entry is removed, and only then is the new entry added and a
 * session opened if the computer lacks one. The lease is updated last, before phones are told.
 */
import { assistantOf } from '../../assistant/assistantOf.ts'
import { accountOf, computerOf, type Orders, order, which } from '../../core/order.ts'
import { object } from '../../core/shape.ts'
import { colleaguesOf, removeColleague, rosterOf, specialistOf } from './state.ts'

export const colleagueOrders: Orders = {
  /** Has a computer take over the conversation with the office's assistant, as it stands. */
  leaseSpecialist: order(object(which), ({ account: name, device }, world) => {
    const account = accountOf(world, name)
    const computer = computerOf(world, name, device)
    const specialist = specialistOf(account)
    const { id, sessionId } = specialist
    const before = rosterOf(account).find((colleague) => colleague.kind === 'oa')
    const old = account.computers.find((candidate) => candidate.device === before?.hostId)
    const messages = old ? (assistantOf(old).find(sessionId)?.messages ?? []) : []
    // Removed before the new entry is pushed, or the roster would list the assistant twice.
    if (before) removeColleague(account, before)
    const now = world.clock.now()
    const profile = { name: 'OA 专员', title: '', avatar: '🗂️', persona: '' }
    const place = { id, sessionId, hostId: device, kind: 'oa' as const }
    colleaguesOf(computer).push({ ...profile, ...place, createdAt: now, updatedAt: now })
    if (!assistantOf(computer).find(sessionId))
      assistantOf(computer).open({
        id: sessionId,
        colleagueId: id,
        world: 'code',
        title: profile.name,
        cwd: computer.homeDir,
        messages: [...messages],
      })
    // The epoch rises with each handover, even to the same computer: 1 for the first lease, 2 for
    // the next.
    specialist.lease = { hostId: device, epoch: (specialist.lease?.epoch ?? 0) + 1 }
    world.relay.push(account, { t: 'colleagues' })
  }),
}

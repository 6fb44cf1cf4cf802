/*
 * Takes a colleague off one computer's list, puts a changed copy on the other's, and carries the
 * messages over into a newly opened session. Both computers are told at the end, when lists and
 * sessions already agree.
 */
import { assistantOf } from '../../assistant/assistantOf.ts'
import type { Computer } from '../../computer/computer.ts'
import { type Colleague, colleaguesOf } from '../colleagues/state.ts'

interface Home {
  computer: Computer
  cwd: string
}

/** Takes a colleague with their conversation to another computer, be it under another name. */
export function relocate(
  colleague: Colleague,
  from: Computer,
  { computer, cwd }: Home,
  changes: Partial<Colleague> = {},
) {
  const [old, next] = [assistantOf(from), assistantOf(computer)]
  // These three stay behind, so the copy arrives ungrouped, unpinned and without the mark of a
  // running move.
  const { groupId, migration, pinnedAt, ...rest } = colleague
  const now = computer.clock.now()
  const moved: Colleague = { ...rest, ...changes, hostId: computer.device, updatedAt: now }
  const left = colleaguesOf(from)
  // indexOf compares by identity, so the colleague must be the very object in this list.
  left.splice(left.indexOf(colleague), 1)
  colleaguesOf(computer).push(moved)

  const session = old.find(colleague.sessionId)
  if (session) old.remove(session)
  next.open({
    id: moved.sessionId,
    world: 'code',
    title: moved.name,
    cwd,
    colleagueId: moved.id,
    messages: [...(session?.messages ?? [])],
  })
  from.colleaguesChanged()
  computer.colleaguesChanged()
  return moved
}

/*
 * Gives tests a people object over a made-up workbench whose clock, relay data and news are in
 * their hands. The relay object is read anew at each request, so a test changes `relay.told`,
 * `relay.members` or `relay.problem` and then calls `tell`, which informs the listeners and moves
 * the clock on.
 */
import { vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { readActivity } from '../records/activity.ts'
import type { Workbench } from '../Workbench.ts'
import type { GroupRosterEntry } from './groupRosterLoader.ts'
import { peopleOf } from './People.ts'

const person = (kind: GroupRosterEntry['kind'], id: string): GroupRosterEntry => ({
  kind,
  id,
  name: id,
  subtitle: '',
})

/** A workbench with three members, whose relay says what a test wants. */
export function testPeople(told: Record<string, unknown> = {}) {
  const clock = new ManualClock()
  const listeners = new Set<(change: { people: boolean }) => void>()
  const relay = {
    problem: undefined as Error | undefined,
    told,
    members: [person('human', 'ann'), person('bot', 'b1'), person('ai', 'c1')],
  }
  // Looks at `relay.problem` at the time of the call. Both callers are async, so what is thrown
  // here reaches the code under test as a rejected promise.
  const answer = <Answer>(give: () => Answer) => {
    if (relay.problem) throw relay.problem
    return give()
  }
  const activity = vi.fn(async (_?: string, _space?: string) => answer(() => readActivity(relay.told)))
  const workbench = {
    conv: 'g:1',
    api: {
      participants: async () => answer(() => ({ participants: relay.members })),
      workbench: { activity, spaces: async () => undefined },
    },
    news: {
      on: (listener: (change: { people: boolean }) => void) => {
        listeners.add(listener)
        return () => listeners.delete(listener)
      },
    },
    surroundings: { clock, isHidden: () => false, keyValue: memoryKeyValue(), onSeen: () => () => {} },
  } as unknown as Workbench
  const people = peopleOf(workbench)
  const stop = people.subscribe(() => {})
  // Listeners run first, so what they schedule on the clock already counts when it moves on by
  // 400.
  const tell = (change = { people: false }) => {
    for (const listener of listeners) listener(change)
    return clock.advance(400)
  }
  return { activity, clock, people, relay, stop, tell, workbench }
}

import { rosterFor } from '#people/roster/Roster.ts'
import { inTime, systemClock } from '#platform/clock.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'

const patienceMs = 8000

/** Finds the AI colleague of a conversation, as soon as this phone knows any. */
export const colleagueFinder = (ctl: MultiNodeController) => async (session: string) => {
  const roster = rosterFor(ctl)
  if (roster.snapshot().loading)
    await inTime(systemClock, patienceMs, roster.refreshColleagueList(), undefined)
  return roster.snapshot().rows.find(({ sessionId }) => sessionId === session)
}

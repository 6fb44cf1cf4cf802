import { rosterFor } from '#people/roster/Roster.ts'
import { inTime, systemClock } from '#platform/clock.ts'

const patienceMs = 8000

/** Finds the AI colleague of a conversation; a new one, or one that has moved, isn't on the list of last time. */
export const colleagueFinder =
  (ctl: Parameters<typeof rosterFor>[0], clock = systemClock) =>
  async (session: string, host: string) => {
    const roster = rosterFor(ctl)
    const found = () => roster.snapshot().rows.find(({ sessionId }) => sessionId === session)
    if (found()?.hostId !== host) await inTime(clock, patienceMs, roster.refreshColleagueList(), undefined)
    return found()
  }

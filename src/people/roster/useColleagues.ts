import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { useStore } from '#ui/useStore.ts'
import { rosterFor } from './Roster.ts'

/** The user's AI colleagues, kept true while the screen is shown. */
export function useColleagues(ctl: MultiNodeController) {
  const roster = useController(ctl, rosterFor)
  return { ...useStore(roster), reload: roster.refreshColleagueList }
}

import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { colleagueNotes } from './colleagueNotes.ts'
import { hostBadge } from './hostPresence.ts'
import { useColleagues } from './useColleagues.ts'

/** Tells the user's own AI colleagues from others of the same name, by the computers on which they live. */
export function useColleagueNotes(ctl: MultiNodeController) {
  const tr = useTr()
  const { rows } = useColleagues(ctl)
  const hosts = useController(ctl, (ctl) => ctl.hosts)
  return colleagueNotes(rows, ({ hostId }) => hostBadge(hostId, hosts, tr).label)
}

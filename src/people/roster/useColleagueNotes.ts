import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { repeated } from '#shared/text/repeated.ts'
import type { AiColleague } from './colleague.ts'
import { colleagueNotes } from './colleagueNotes.ts'
import { hostBadge } from './hostPresence.ts'
import { useColleagues } from './useColleagues.ts'

function useComputerName(ctl: MultiNodeController) {
  const tr = useTr()
  const hosts = useController(ctl, (ctl) => ctl.hosts)
  return ({ hostId }: AiColleague) => hostBadge(hostId, hosts, tr).label
}

/** Tells the user's own AI colleagues from others of the same name, by the computers on which they live. */
export const useColleagueNotes = (ctl: MultiNodeController) =>
  colleagueNotes(useColleagues(ctl).rows, useComputerName(ctl))

/** The same for a colleague who isn't the only one of that name, and nothing for others. */
export const useColleagueDistinction = (ctl: MultiNodeController) =>
  useForNamesakes(ctl, useColleagueNotes(ctl))

/** The computer of a colleague who isn't the only one of that name. */
export const useColleagueHome = (ctl: MultiNodeController) => useForNamesakes(ctl, useComputerName(ctl))

function useForNamesakes(ctl: MultiNodeController, textOf: (colleague: AiColleague) => string) {
  const { rows } = useColleagues(ctl)
  const shared = repeated(rows.map(({ name }) => name))
  return (id: string | undefined) => {
    const colleague = rows.find((one) => one.id === id)
    return colleague && shared.has(colleague.name) ? textOf(colleague) : ''
  }
}

import { repeated } from '#shared/text/repeated.ts'

interface Named {
  name: string
  /** The job title. */
  title: string
}

/** What stands below the name of each AI colleague: its title, and for one of several of that name where it belongs. */
export function colleagueNotes<Colleague extends Named>(
  all: readonly Colleague[],
  homeOf: (colleague: Colleague) => string,
) {
  const shared = repeated(all.map(({ name }) => name))
  return (colleague: Colleague) =>
    [colleague.title, shared.has(colleague.name) && homeOf(colleague)].filter(Boolean).join(' · ')
}

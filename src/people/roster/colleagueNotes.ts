import { repeated } from '#shared/text/repeated.ts'

interface Named {
  name: string
  /** The job title. */
  title: string
}

/**
 * What stands below the name of each AI colleague: its title, and for one of several of that name where it belongs. What
 * tells them apart comes first: whatever is cut, it stays in sight.
 */
export function colleagueNotes<Colleague extends Named>(
  all: readonly Colleague[],
  homeOf: (colleague: Colleague) => string,
) {
  const lookOf = ({ name, title }: Named) => JSON.stringify([name, title])
  const shared = repeated(all.map(({ name }) => name))
  const alike = repeated(all.map(lookOf))
  return (colleague: Colleague) => {
    const { name, title } = colleague
    if (!shared.has(name)) return title
    const home = homeOf(colleague)
    const parts = alike.has(lookOf(colleague)) ? [home, title] : [title, home]
    return parts.filter(Boolean).join(' · ')
  }
}

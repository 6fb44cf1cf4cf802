import type { AiColleague } from '#people/roster/colleague.ts'
import type { ColleagueProfile } from '#shared/colleagues/profile.ts'

/** What somebody can write about a colleague. */
export interface WrittenProfile extends ColleagueProfile {
  /** Where a new colleague lives and works. */
  host: string
  cwd: string
  usesKnowledge: boolean
  kbIds: ReadonlySet<string>
}

/** What can be written about a colleague, as it is now. */
export const profileOf = ({
  name,
  title,
  avatar = '',
  persona = '',
  kbIds = [],
}: Pick<AiColleague, 'name' | 'title'> & Partial<AiColleague>) => ({
  name,
  title,
  avatar,
  persona,
  usesKnowledge: kbIds.length > 0,
  kbIds: new Set(kbIds),
})

/** What was attached and taken off here, done to what is attached by now. */
export const chosenOver = (
  now: readonly string[] = [],
  before: readonly string[] = [],
  chosen: ReadonlySet<string>,
): ReadonlySet<string> =>
  new Set([
    ...now.filter((id) => chosen.has(id) || !before.includes(id)),
    ...[...chosen].filter((id) => !before.includes(id)),
  ])

/** The form in which the phone keeps what isn't saved yet. */
type Texts = Readonly<Record<string, string>>

export const textsOf = ({ kbIds, usesKnowledge, ...texts }: Partial<WrittenProfile>): Texts => ({
  ...texts,
  ...(kbIds && { kbIds: [...kbIds].join('\n') }),
  ...(usesKnowledge !== undefined && { usesKnowledge: usesKnowledge ? 'yes' : '' }),
})

export const writtenIn = ({ kbIds, usesKnowledge, ...texts }: Texts): Partial<WrittenProfile> => ({
  ...texts,
  ...(kbIds !== undefined && { kbIds: new Set(kbIds.split('\n').filter(Boolean)) }),
  ...(usesKnowledge !== undefined && { usesKnowledge: usesKnowledge === 'yes' }),
})

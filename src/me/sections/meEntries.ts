import type { ReactNode } from 'react'
import type { IconName } from '#ui/icons/iconPaths.ts'

/** One row. Its texts come translated. */
export interface MeEntry {
  /** The same as that of the page that it opens. */
  key: string
  /** Also what a search finds it by. */
  label: string
  icon?: IconName
  /** What is set or known; a search finds it when it is a text. */
  value?: ReactNode
  onClick?: () => void
  /** Stands in place of the whole row. */
  content?: ReactNode
  /** It leads out of the app. */
  external?: boolean
  danger?: boolean
}

export interface MeGroup {
  title: string
  /** A few words beside the title. */
  hint?: string
  entries: readonly MeEntry[]
}

/** What a search in the services leaves of them. */
export function findEntries(groups: readonly MeGroup[], query: string): readonly MeGroup[] {
  const wanted = query.toLocaleLowerCase()
  const holds = (text: unknown) => typeof text === 'string' && text.toLocaleLowerCase().includes(wanted)
  return groups
    .map((group) => ({
      ...group,
      entries: group.entries.filter(({ label, value }) => holds(label) || holds(value)),
    }))
    .filter(({ entries }) => entries.length > 0)
}

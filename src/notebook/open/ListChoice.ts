import type { SourceTag } from '../notes/folders.ts'

/** What the list shows, and how. */
export interface ListChoice {
  readonly tab: 'tree' | 'recent' | 'tags'
  readonly sort: 'updated' | 'title'
  readonly query: string
  /** Only notes of this inbox. */
  readonly source: SourceTag | undefined
  /** Only notes with this tag. */
  readonly tag: string | undefined
  /** Folders whose content is out of sight. */
  readonly collapsed: ReadonlySet<string>
}

export const firstChoice: ListChoice = {
  tab: 'tree',
  sort: 'updated',
  query: '',
  source: undefined,
  tag: undefined,
  collapsed: new Set(),
}

export const noFilters = { query: '', source: undefined, tag: undefined } satisfies Partial<ListChoice>

export const isFiltered = ({ query, source, tag }: Pick<ListChoice, 'query' | 'source' | 'tag'>) =>
  query.trim() !== '' || source !== undefined || tag !== undefined

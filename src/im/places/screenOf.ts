import type { ChatVisit } from '../chat/ChatVisit.ts'
import type { ImPage, PlacesView } from './Places.ts'

/** Something that is open over the home, or beside it. */
export type Layer = { key: string; visit: ChatVisit; page?: undefined } | { key: string; page: ImPage }

export interface ImScreen {
  /** The last one is in sight; those beneath stay as they are. */
  layers: readonly Layer[]
  /** The chat is in sight. */
  showsChat: boolean
  /** Neither the app's tabs nor their fade are in sight. */
  coversTabs: boolean
}

/** What stands where, in one column or in two. */
export function screenOf({ pages, visit }: Pick<PlacesView, 'pages' | 'visit'>, wide: boolean): ImScreen {
  const layers: Layer[] = pages.map((page) => ({ key: JSON.stringify(page), page }))
  if (visit) layers.unshift({ key: `chat ${visit.key}`, visit })
  const isWriting = pages.some(({ kind }) => kind === 'compose')
  return {
    layers,
    showsChat: visit !== undefined && pages.length === 0,
    coversTabs: isWriting || (!wide && layers.length > 0),
  }
}

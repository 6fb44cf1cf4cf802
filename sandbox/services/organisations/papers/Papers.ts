import { organisation as juniper } from '../../../core/cast.ts'
import { stateOf } from '../../../core/stateOf.ts'
import type { World } from '../../../core/world.ts'
import { type Organisation, organisationsIn } from '../state.ts'

interface Paper {
  readonly id: string
  title: string
  body: string
  readonly author: string
  readonly createdAt: number
  updatedAt: number
}

export interface Announcement extends Paper {
  /** The user names of who has read it. */
  readonly readers: Set<string>
}

export interface ReportComment {
  readonly id: string
  readonly author: string
  readonly body: string
  readonly createdAt: number
}

export type ReportKind = 'daily' | 'free' | 'weekly'

export interface Report extends Paper {
  readonly kind: ReportKind
  readonly to: readonly string[]
  comments: ReportComment[]
}

let last = 0
export const nextPaperId = (kind: string) => `${kind}-${++last}`

/** What an organisation's people tell each other; the newest stand first. */
export class Papers {
  announcements: Announcement[] = []
  reports: Report[] = []
  /** By user name: who gets somebody's reports unless they choose others. */
  readonly recipients = new Map<string, readonly string[]>()
}

const allPapers = stateOf((_: World) => new Map<string, Papers>())

export function papersOf(world: World, { id }: Organisation) {
  const all = allPapers(world)
  const papers = all.get(id) ?? new Papers()
  all.set(id, papers)
  return papers
}

/** Finds a paper of any organisation by its id. */
export function findPaper<Kind extends 'announcements' | 'reports'>(world: World, kind: Kind, id: string) {
  for (const organisation of organisationsIn(world).values()) {
    const paper = papersOf(world, organisation)[kind].find((one) => one.id === id)
    if (paper) return { organisation, paper: paper as Papers[Kind][number] }
  }
}

export const juniperIn = (world: World) => organisationsIn(world).get(juniper.id)!

import { definedFields } from '#shared/definedFields.ts'
import { filledText, isRecord, readRows, scalarText } from '#shared/records.ts'
import { withoutDirectionMarks } from '#shared/text/directionMarks.ts'

/** The colleague is on its way to another computer. */
interface ColleagueMigration {
  id: string
  state: 'prepared' | 'committed'
  sourceHostId: string
  targetHostId: string
  sessionId: string
  updatedAt?: number
}

/** A named assistant that lives in one session on one of the user's computers. */
export interface AiColleague {
  id: string
  name: string
  /** The job title. */
  title: string
  /** An emoji, or a picture as a data URL. */
  avatar?: string
  persona?: string
  migration?: ColleagueMigration
  /** The computer; ids that begin with "cloud-" mean the cloud assistant. */
  hostId: string
  sessionId: string
  createdAt: number
  updatedAt: number
  /** "oa" is the organisation's own assistant. */
  kind?: string
  kbIds?: readonly string[]
  lastActiveAt?: number
  busy?: true
  pinnedAt?: number
  groupId?: string
}

export interface ColleagueGroup {
  id: string
  name: string
  position: number
  updatedAt: number
}

const numberOf = (value: unknown) => (typeof value === 'number' ? value : 0)
const timeOf = (value: unknown) => (typeof value === 'number' && value > 0 ? value : undefined)

/** A row of the relay's roster. */
export function normalizeColleague(value: unknown): AiColleague {
  const row = isRecord(value) ? value : {}
  return definedFields({
    id: scalarText(row.id),
    name: withoutDirectionMarks(scalarText(row.name)),
    title: scalarText(row.title),
    avatar: filledText(row.avatar),
    persona: filledText(row.persona),
    migration: readMigration(row.migration),
    hostId: scalarText(row.hostId),
    sessionId: scalarText(row.sessionId),
    createdAt: numberOf(row.createdAt),
    updatedAt: numberOf(row.updatedAt),
    kind: filledText(row.kind),
    kbIds:
      Array.isArray(row.kbIds) && row.kbIds.length > 0
        ? row.kbIds.map(scalarText).filter(Boolean)
        : undefined,
    lastActiveAt: timeOf(row.lastActiveAt),
    busy: row.busy === true || undefined,
    pinnedAt: timeOf(row.pinnedAt),
    groupId: filledText(row.groupId),
  })
}

function readMigration(value: unknown): ColleagueMigration | undefined {
  if (!isRecord(value)) return undefined
  const { state, updatedAt } = value
  const [id, sourceHostId, targetHostId, sessionId] = [
    value.id,
    value.sourceHostId,
    value.targetHostId,
    value.sessionId,
  ].map(filledText)
  if (state !== 'prepared' && state !== 'committed') return undefined
  if (!id || !sourceHostId || !targetHostId || !sessionId) return undefined
  const time = typeof updatedAt === 'number' ? updatedAt : undefined
  return definedFields({ id, state, sourceHostId, targetHostId, sessionId, updatedAt: time })
}

export function normalizeColleagueGroup(value: unknown): ColleagueGroup | undefined {
  if (!isRecord(value)) return undefined
  const id = filledText(value.id)
  const name = filledText(value.name)?.trim()
  if (!id || !name) return undefined
  const position = Number.isFinite(value.position) ? numberOf(value.position) : 0
  return { id, name, position, updatedAt: numberOf(value.updatedAt) }
}

/** The list without the organisation's own assistant; the same list when there is none in it. */
export function withoutOaColleagues<Row>(rows: readonly Row[]): readonly Row[] {
  const isOa = (row: Row) => isRecord(row) && row.kind === 'oa'
  return rows.some(isOa) ? rows.filter((row) => !isOa(row)) : rows
}

/** What the relay lists, each once. */
const onceEach = <Row extends { id: string }>(rows: readonly Row[]) => [
  ...new Map(rows.map((row) => [row.id, row])).values(),
]

export const readColleagues = (list: unknown) =>
  onceEach((Array.isArray(list) ? list : []).map(normalizeColleague).filter(({ id }) => id))

export const readColleagueGroups = (list: unknown) => onceEach(readRows(list, normalizeColleagueGroup))

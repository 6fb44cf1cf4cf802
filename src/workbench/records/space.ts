import { countOf, filledText, isRecord, readRows, textOf } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import { timeOf } from './fields.ts'

/** A part of a group's workbench with results and tasks of its own. */
export interface WorkbenchSpace {
  /** Empty for the default one. */
  id: string
  conv: string
  name: string
  icon: string
  isDefault: boolean
  position: number
  createdAt: number
  updatedAt: number
  resultCount: number
  openTaskCount: number
  runningCount: number
}

const countsOf = ({ resultCount, openTaskCount, runningCount }: Record<string, unknown>) => ({
  resultCount: countOf(resultCount),
  openTaskCount: countOf(openTaskCount),
  runningCount: countOf(runningCount),
})

export function readSpace(value: unknown): WorkbenchSpace | undefined {
  if (!isRecord(value) || typeof value.id !== 'string') return undefined
  return {
    id: value.id,
    conv: textOf(value.conv),
    name: givenName(value.name) ?? '',
    icon: textOf(value.icon),
    isDefault: value.isDefault === true || value.id === '',
    position: countOf(value.position),
    createdAt: timeOf(value.createdAt),
    updatedAt: timeOf(value.updatedAt),
    ...countsOf(value),
  }
}

/** The spaces of an answer that tells of them. */
export const readSpaces = ({ workbenches }: Record<string, unknown>) =>
  Array.isArray(workbenches) ? readRows(workbenches, readSpace) : undefined

/** How spaces are changed. A deletion takes the space's results and open tasks along. */
export type SpaceOp =
  | { op: 'create'; name: string; icon: string }
  | { op: 'rename'; id: string; name: string; icon: string }
  | { op: 'delete'; id: string }

/** The workbench of one group among all of them. */
export interface WorkbenchHubGroup {
  conv: string
  title: string
  memberCount: number
  /** Empty when the group has only its default space. */
  workbenches: readonly WorkbenchSpace[]
  resultCount: number
  openTaskCount: number
  runningCount: number
}

export function readHubGroup(value: unknown): WorkbenchHubGroup | undefined {
  const conv = isRecord(value) && filledText(value.conv)
  if (!conv) return undefined
  return {
    conv,
    title: givenName(value.title) ?? '',
    memberCount: countOf(value.memberCount),
    workbenches: readRows(value.workbenches, readSpace),
    ...countsOf(value),
  }
}

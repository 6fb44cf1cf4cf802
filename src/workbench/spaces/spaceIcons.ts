import type { IconName } from '#ui/icons/iconPaths.ts'
import type { WorkbenchSpace } from '../records/space.ts'
import type { WorkbenchTranslate } from '../texts/workbenchTr.ts'

/** What a space can be marked with, in the order in which they are offered; `tone` is a pair of face colours. */
export const spaceIcons = [
  { id: 'briefcase', label: '工作', tone: 0 },
  { id: 'plane', label: '出行', tone: 10 },
  { id: 'compass', label: '计划', tone: 5 },
  { id: 'sparkles', label: '灵感', tone: 4 },
  { id: 'rocket', label: '项目', tone: 6 },
  { id: 'home', label: '家庭', tone: 3 },
  { id: 'code', label: '研发', tone: 7 },
  { id: 'book', label: '资料', tone: 2 },
] as const satisfies readonly { id: IconName; label: string; tone: number }[]

export const spaceIconOf = (id: string) => spaceIcons.find((icon) => icon.id === id) ?? spaceIcons[0]

const defaultName = '默认工作台'

/** The default space has a name in each language until somebody gives it one. */
export const hubSpaceName = (space: Pick<WorkbenchSpace, 'name'>, tr: WorkbenchTranslate) => {
  const name = spaceName(space)
  return name === defaultName ? tr(name) : name
}

/** As the relay has it. */
export const spaceName = ({ name }: Pick<WorkbenchSpace, 'name'>) => name.trim() || defaultName

import type { Translate } from '#shared/text/translate.ts'
import type { OaAttendanceGroup } from './groupRecords.ts'

/** What relays call the default group unless somebody has named it. */
const unnamed = ['默认组', 'Default', 'Default group', 'default']

/** The name of a group where nothing else is known of it. */
export const groupTitle = (name: string, tr: Translate) => (unnamed.includes(name) ? tr('默认') : name)

export function groupName({ isDefault, name }: Pick<OaAttendanceGroup, 'isDefault' | 'name'>, tr: Translate) {
  if (!isDefault) return name
  return unnamed.includes(name) ? tr('默认') : `${name} · ${tr('默认')}`
}

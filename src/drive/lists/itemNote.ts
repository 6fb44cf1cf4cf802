import { counted, type Translate } from '#shared/text/translate.ts'
import type { CloudListItem } from './cloudList.ts'
import { cloudRelativeTime } from './cloudRelativeTime.ts'

/** What tells it from others of the same title, or without any. */
export const itemNote = ({ ownerName, rows, updatedAt }: CloudListItem, today: number, tr: Translate) =>
  [ownerName, cloudRelativeTime(updatedAt, today), rows === undefined ? '' : counted(rows, tr('行'))]
    .filter(Boolean)
    .join(' · ')

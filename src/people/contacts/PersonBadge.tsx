import { useTr } from '#i18n/locale.ts'
import { Tag } from '#ui/kit/Tag.tsx'
import type { PersonMark } from './useContacts.ts'

const labels = { bot: '机器人', external: '外部' }

/** Stands behind a name; nothing for people of the user's own organisations. */
export function PersonBadge({ mark }: { mark: PersonMark | undefined }) {
  const tr = useTr()
  return mark && <Tag>{tr(labels[mark])}</Tag>
}

import { useContext } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { Badge, BadgeDot } from '../kit/Badge.tsx'
import { AttentionInboxContext } from './attentionInbox.ts'

interface Props {
  /** What waits in the user's organisations. */
  otherCount?: number
  /** Says what is new. It shows as a dot while nothing waits. */
  news?: string
}

/** On a tab: all that waits for the user. */
export function AttentionBadge({ otherCount = 0, news }: Props) {
  const tr = useTr()
  const { count } = useContext(AttentionInboxContext) ?? { count: 0 }
  if (count + otherCount === 0) return news && <BadgeDot label={news} on="tab" />
  const label = otherCount > 0 ? '待处理 {count} 项，组织待办 {otherCount} 项' : '待处理 {count} 项'
  return (
    <Badge count={count + otherCount} label={fillPlaceholders(tr(label), { count, otherCount })} on="tab" />
  )
}

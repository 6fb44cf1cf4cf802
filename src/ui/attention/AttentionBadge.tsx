import { useContext } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { Badge, BadgeDot } from '../kit/Badge.tsx'
import { AttentionInboxContext } from './attentionInbox.ts'

interface Props {
  /** What waits in the user's organisations. */
  otherCount?: number
  /** Something there is new, but nothing waits. */
  otherDot?: boolean
  /** It stands on a tab. */
  tab?: boolean
}

export function AttentionBadge({ otherCount = 0, otherDot = false, tab = false }: Props) {
  const tr = useTr()
  const { count } = useContext(AttentionInboxContext) ?? { count: 0 }
  if (count + otherCount === 0) return otherDot && <BadgeDot label={tr('待处理')} />
  const label = otherCount > 0 ? '待处理 {count} 项，组织待办 {otherCount} 项' : '待处理 {count} 项'
  return (
    <span role="img" aria-label={fillPlaceholders(tr(label), { count, otherCount })}>
      <Badge count={count + otherCount} on={tab ? 'tab' : 'button'} />
    </span>
  )
}

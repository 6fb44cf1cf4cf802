/*
 * Shows the boxes as a row of tabs and hands a tapped one to `onChange`. It keeps no choice of its
 * own: the selected tab follows from `box`.
 */
import { useTr } from '#i18n/locale.ts'
import type { OaOrgSummary } from '#people/organisations/OaOrgStore.ts'
import { Badge, BadgeDot } from '#ui/kit/Badge.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { Strip } from '#ui/kit/Strip.tsx'
import type { ApprovalBox } from './ApprovalInbox.ts'

interface Props {
  box: ApprovalBox
  counts?: Pick<OaOrgSummary, 'ccUpdated' | 'mineUpdated' | 'todo'>
  onChange: (box: ApprovalBox) => void
}

/** Which approvals are listed, by what the user has to do with them. */
export function ApprovalBoxes({ box, counts, onChange }: Props) {
  const tr = useTr()
  // Without counts `news` is 0 and this gives `false`, which React doesn't render; 1 and 5 give
  // the same dot.
  const dot = (news = 0) => news > 0 && <BadgeDot label={tr('有新进展')} />
  // `as const` keeps the names literal, so that `onChange` accepts them.
  const boxes = [
    { name: 'todo', label: '待我审批', news: <Badge count={counts?.todo ?? 0} /> },
    { name: 'done', label: '我已审批' },
    { name: 'mine', label: '我发起的', news: dot(counts?.mineUpdated) },
    { name: 'cc', label: '抄送我的', news: dot(counts?.ccUpdated) },
  ] as const
  return (
    <Strip role="tablist" aria-label={tr('审批中心')}>
      {boxes.map(({ label, name, ...rest }) => (
        <Chip key={name} role="tab" aria-selected={name === box} onClick={() => onChange(name)}>
          {tr(label)}
          {'news' in rest && rest.news}
        </Chip>
      ))}
    </Strip>
  )
}

/*
 * Builds the entries of the tab: `useWorkGroup` for what is done with others, `useTools` for the
 * tools. Both return plain data whose values may be small components, such as `Approvals`, that
 * follow their own stores. A click either opens a room directly or passes a page name to `onOpen`.
 * The approvals row reads the organisations twice: through a hook for its badge, and as a snapshot
 * at the click to choose where to go, so the two must judge by the same marks.
 */
import { useContext } from 'react'
import { isSubAccountName } from '#account/members/memberNames.ts'
import { useMemberCount } from '#account/members/useMemberCount.ts'
import { fillPlaceholders, useLocale, useTr } from '#i18n/locale.ts'
import { lastOrganisationOf } from '#oa/lastOrganisation.ts'
import { oaOrgStoreFor } from '#people/organisations/OaOrgStore.ts'
import { useOaOrgs } from '#people/organisations/useOaOrgs.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { oaTodoBadge } from '#shared/office/todoBadge.ts'
import { AttentionEntry } from '#ui/attention/AttentionEntry.tsx'
import { AttentionInboxContext } from '#ui/attention/attentionInbox.ts'
import { Badge, BadgeDot } from '#ui/kit/Badge.tsx'
import { openRoom } from '#ui/rooms.ts'
import type { MePageProps } from '../pages.ts'
import type { MeEntry, MeGroup } from '../sections/meEntries.ts'
import { DriveUsageText } from './DriveUsageText.tsx'
import { useSkillCount } from './useSkillCount.ts'
import { WorkbenchFigures } from './WorkbenchFigures.tsx'

type Opener = Omit<MePageProps, 'onBack'>

/**
 * Lets a conditional entry be written in place as `condition && {...}`; what comes out false or
 * undefined is dropped and the order kept.
 */
const rows = (...entries: (MeEntry | false | undefined)[]) => entries.filter((entry) => !!entry)

/** What the user does together with others. */
export function useWorkGroup({ ctl, onOpen, over }: Opener): MeGroup {
  const tr = useTr()
  const locale = useLocale()
  // A sub-account sees what it is instead of a number. For others the row has no value until the
  // member count is known, whereas a count of 0 is shown.
  const isMember = useController(ctl, (ctl) => isSubAccountName(accountKeyOf(ctl)))
  const members = useMemberCount(ctl, over === 'subs')
  // Without an inbox provided above, the context is undefined and the attention entry is left out.
  const hasInbox = useContext(AttentionInboxContext) !== undefined
  return {
    title: tr('工作协同'),
    entries: rows(
      hasInbox && {
        key: 'attention',
        label: tr('待处理'),
        content: <AttentionEntry variant="settings" />,
      },
      {
        key: 'notebook',
        icon: 'book',
        label: locale === 'zh' ? '个人笔记' : 'Personal notebook',
        onClick: () => openRoom({ room: 'notebook' }),
      },
      {
        key: 'workbenches',
        icon: 'briefcase',
        label: tr('工作台'),
        value: <WorkbenchFigures ctl={ctl} />,
        onClick: () => openRoom({ room: 'workbenches' }),
      },
      {
        key: 'organization',
        icon: 'building',
        label: tr('组织'),
        value: tr('企业 · 团队'),
        onClick: () => openRoom({ room: 'office' }),
      },
      {
        key: 'approval',
        icon: 'check',
        label: tr('组织审批'),
        value: <Approvals ctl={ctl} />,
        onClick: () => openApprovals(ctl),
      },
      {
        key: 'subs',
        icon: 'users',
        label: tr('企业子账号'),
        value: isMember ? tr('子账号') : members !== undefined && `${members} ${tr('个')}`.trim(),
        onClick: () => onOpen('subs'),
      },
    ),
  }
}

/** Opens them where the badge comes from: another organisation would say that nothing waits. */
function openApprovals(ctl: MultiNodeController) {
  // Read at the click, not at render, so the choice rests on the latest organisations the store
  // holds.
  const { count, orgs, primaryOrg } = oaOrgStoreFor(ctl).snapshot()
  // Runs the badge's rule on one organisation at a time. If the badge shows a number, only those
  // with a count qualify; otherwise those with a dot do.
  const marked = orgs.filter((org) => oaTodoBadge([org])[count > 0 ? 'count' : 'dot'])
  // In order of preference: the organisation last used, the primary one, then the first marked.
  // With o1 primary and only o2 marked, o1 is passed over and o2 opens.
  const wanted = [lastOrganisationOf(ctl).get(), primaryOrg, marked[0]?.id]
  const org = wanted.find((wanted) => marked.some(({ id }) => id === wanted))
  // With nothing marked, `org` is undefined and the inbox opens without a target.
  openRoom({ room: 'office', view: 'inbox', ...(org && { target: { org } }) })
}

function Approvals({ ctl }: { ctl: MultiNodeController }) {
  const tr = useTr()
  // An error takes the place of the badge, so a failed load doesn't look like an empty inbox.
  const { error, count, dot } = useOaOrgs(ctl)
  if (error) return error
  return count > 0 ? <Badge count={count} /> : dot && <BadgeDot label={tr('有新进展')} />
}

/** What the user works with. Each value is short on the tab itself, and says more in the list of all services. */
export function useTools({ ctl, onOpen, over }: Opener, isListed = false): readonly MeEntry[] {
  const tr = useTr()
  const skills = useSkillCount(ctl, over === 'skills')
  // With 12 skills the tab says "12 个" and the full list "已装 12 个 · 逛技能商店". Until the count is
  // known, both name the skill store instead; 0 counts as known.
  const skillsText = () => {
    if (skills === undefined) return tr(isListed ? '逛技能商店' : '技能商店')
    return isListed
      ? fillPlaceholders(tr('已装 {n} 个 · 逛技能商店'), { n: skills })
      : `${skills} ${tr('个')}`.trim()
  }
  return rows(
    {
      key: 'miniapps',
      icon: 'grid',
      label: tr('小程序'),
      value: tr(isListed ? '收藏 · 最近使用' : '最近使用'),
      onClick: () => openRoom({ room: 'miniapps' }),
    },
    {
      key: 'skills',
      icon: 'puzzle',
      label: tr('管理技能'),
      value: skillsText(),
      onClick: () => onOpen('skills'),
    },
    {
      key: 'knowledge',
      icon: 'book',
      label: tr('知识库'),
      value: tr(isListed ? '文档 · 问答对' : '文档与问答'),
      onClick: () => onOpen('knowledge'),
    },
    {
      key: 'drive',
      icon: 'drive',
      label: tr('云盘'),
      value: <DriveUsageText ctl={ctl} />,
      onClick: () => openRoom({ room: 'drive' }),
    },
  )
}

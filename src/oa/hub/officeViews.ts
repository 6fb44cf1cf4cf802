/*
 * Maps each office page name to its title, icon and component, and groups those names into the
 * tiles of the home page. The page modules are reached through dynamic imports inside the loaders,
 * so importing this table doesn't import them. Entries with isWhole set go through pageOnDemand
 * and the others through onDemand, so keep flag and wrapper in step. The Record type makes the
 * compiler demand an entry for every page name, but nothing checks that tileGroups mentions them
 * all.
 */
import type { ComponentType } from 'react'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { onDemand } from '#ui/onDemand.tsx'
import { pageOnDemand } from '#ui/panes/pageOnDemand.tsx'
import type { OfficePageName, OfficeViewProps } from '../OfficeView.ts'

interface OfficeViewEntry {
  title: string
  /** Its name on the home page, where that is another one. */
  label?: string
  icon: IconName
  /** It has a header of its own. */
  isWhole: boolean
  /**
   * Built once, when the module is evaluated. A component made anew during a render would have a
   * new identity, and React would remount the page.
   */
  View: ComponentType<OfficeViewProps>
}

/**
 * Shared by the three approval pages. A repeated import() of a loaded module gives the same one,
 * so the second page fetches nothing new.
 */
const approvals = () => import('./approvalPages.tsx')

export const officeViews: Record<OfficePageName, OfficeViewEntry> = {
  inbox: {
    title: '审批中心',
    icon: 'todo',
    isWhole: true,
    View: pageOnDemand(async () => (await approvals()).ApprovalInboxPage),
  },
  compose: {
    title: '发起审批',
    icon: 'squarePencil',
    isWhole: true,
    View: pageOnDemand(async () => (await approvals()).NewApprovalPage),
  },
  types: {
    title: '配置审批',
    label: '审批类型',
    icon: 'copy',
    isWhole: true,
    View: pageOnDemand(async () => (await approvals()).ApprovalTypesPage),
  },
  att: {
    title: '考勤打卡',
    icon: 'clock',
    isWhole: true,
    View: pageOnDemand(async () => (await import('../attendance/AttendancePane.tsx')).AttendancePane),
  },
  ann: {
    title: '公告',
    icon: 'speaker',
    isWhole: false,
    View: onDemand(async () => (await import('../announcements/AnnouncementsPane.tsx')).AnnouncementsPane),
  },
  rep: {
    title: '汇报',
    icon: 'quote',
    isWhole: true,
    View: pageOnDemand(async () => (await import('../reports/WorkReportsPane.tsx')).WorkReportsPane),
  },
  pay: {
    title: '工资条',
    icon: 'coins',
    isWhole: false,
    View: onDemand(async () => (await import('../payslips/OaPayslipsView.tsx')).OaPayslipsView),
  },
  members: {
    title: '成员',
    icon: 'users',
    isWhole: true,
    View: pageOnDemand(async () => (await import('../people/OaMemberDirectory.tsx')).OaMemberDirectory),
  },
  settings: {
    title: '企业设置',
    icon: 'settings',
    isWhole: false,
    View: onDemand(async () => (await import('../people/OaOrgSettings.tsx')).OaOrgSettings),
  },
}

interface TileGroup {
  title: string
  views: readonly OfficePageName[]
}

/** What the home page leads to. */
export const tileGroups: readonly TileGroup[] = [
  { title: '审批', views: ['inbox', 'compose', 'types'] },
  { title: '日常办公', views: ['att', 'ann', 'rep'] },
  { title: '企业管理', views: ['pay', 'members', 'settings'] },
]

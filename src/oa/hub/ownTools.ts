/*
 * Holds the title, icon and lazily loaded component of the tools that take a controller and a way
 * back, and tells their names from those of the other office views. The ownTools table is the
 * single source: both the list of names and the check at the end are derived from it.
 */
import type { ComponentType } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { pageOnDemand } from '#ui/panes/pageOnDemand.tsx'
import type { OfficeViewName, OwnToolName } from '../OfficeView.ts'

interface OwnToolProps {
  ctl: MultiNodeController
  onBack: () => void
}

interface OwnTool {
  title: string
  icon: IconName
  /** Has a header of its own. */
  View: ComponentType<OwnToolProps>
}

/** In the order in which the home page has them. */
export const ownTools: Record<OwnToolName, OwnTool> = {
  drive: {
    title: '云盘',
    icon: 'drive',
    View: pageOnDemand<OwnToolProps>(
      async () => (await import('#drive/screen/CloudDriveScreen.tsx')).CloudDriveScreen,
    ),
  },
  docs: {
    title: '云文档',
    icon: 'file',
    View: pageOnDemand<OwnToolProps>(
      async () => (await import('#drive/lists/CloudListScreen.tsx')).CloudDocsScreen,
    ),
  },
  tables: {
    title: '云表格',
    icon: 'grid',
    View: pageOnDemand<OwnToolProps>(
      async () => (await import('#drive/lists/CloudListScreen.tsx')).CloudTablesScreen,
    ),
  },
  mail: {
    title: '邮箱',
    icon: 'mail',
    View: pageOnDemand<OwnToolProps>(async () => (await import('#mail/screen/MailScreen.tsx')).MailScreen),
  },
}

/**
 * String keys come out in the order in which they are written, so this starts with drive and ends
 * with mail. Object.keys is typed as string[], hence the cast.
 */
export const ownToolNames = Object.keys(ownTools) as OwnToolName[]

export const isOwnTool = (view: OfficeViewName): view is OwnToolName => view in ownTools

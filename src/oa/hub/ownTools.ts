import type { ComponentType } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { pageOnDemand } from '#ui/panes/pageOnDemand.tsx'
import type { OfficeViewName } from '../OfficeView.ts'

export interface OwnToolProps {
  ctl: MultiNodeController
  onBack: () => void
}

interface OwnTool {
  title: string
  icon: IconName
  /** Has a header of its own. */
  View: ComponentType<OwnToolProps>
}

/** What belongs to the account, so that it needs no organisation. One that isn't here has no tile. */
export const ownTools: { [Name in OfficeViewName]?: OwnTool } = {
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
  drive: {
    title: '云盘',
    icon: 'drive',
    View: pageOnDemand<OwnToolProps>(
      async () => (await import('#drive/screen/CloudDriveScreen.tsx')).CloudDriveScreen,
    ),
  },
  mail: {
    title: '邮箱',
    icon: 'mail',
    View: pageOnDemand<OwnToolProps>(async () => (await import('#mail/screen/MailScreen.tsx')).MailScreen),
  },
}

const order: readonly OfficeViewName[] = ['drive', 'docs', 'tables', 'mail']

export const ownToolNames = order.filter((name) => ownTools[name])

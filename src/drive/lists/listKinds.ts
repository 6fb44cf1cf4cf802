import type { ComponentType, ReactNode } from 'react'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { pageOnDemand } from '#ui/panes/pageOnDemand.tsx'
import type { SharedCtl } from '../shared/sharedKind.ts'
import type { CloudListName } from './cloudList.ts'

interface EditorProps {
  ctl: SharedCtl
  id: string
  /** Tells it from others of the same title. */
  note?: ReactNode
  onBack: () => void
}

/** What tells the list of tables from that of documents. */
export interface CloudListKind {
  name: CloudListName
  path: '/app/docs' | '/app/tables'
  /** Calls back when one was changed, shared or deleted. */
  hear: (ctl: Pick<SharedCtl, 'onDocs' | 'onTables'>, listener: () => void) => () => void
  icon: IconName
  /** A name for one without a title, and for the list. */
  title: string
  groupTitle: string
  create: string
  mine: string
  inGroups: string
  empty: string
  emptyGroup: string
  attach: string
  /** What becomes of one that hangs in a group. */
  attachNote: string
  nothingToAttach: string
  delete: string
  deleteNote: string
  Editor: ComponentType<EditorProps>
}

/** Writers tell every few seconds where they are; that changes no list. */
const unlessPresence =
  (listener: () => void) =>
  ({ event }: { event?: string }) => {
    if (event !== 'presence') listener()
  }

export const listKinds: Readonly<Record<CloudListName, CloudListKind>> = {
  tables: {
    name: 'tables',
    path: '/app/tables',
    hear: (ctl, listener) => ctl.onTables(unlessPresence(listener)),
    icon: 'grid',
    title: '云表格',
    groupTitle: '群表格',
    create: '新建表格',
    mine: '我的表格',
    inGroups: '参与的群表格',
    empty: '还没有表格。建一张,可以分享给人,也可以挂到群里全员协作。',
    emptyGroup: '这个群还没挂表格。新建一张,群里每个人都能一起编辑。',
    attach: '挂载已有表格',
    attachNote: '群里每个人都能查看和修改这张表格,在手机上不能撤回。',
    nothingToAttach: '你名下没有可挂载的表格了',
    delete: '删除表格',
    deleteNote: '表和其中的数据会被删除;7 天内可联系管理员恢复。',
    Editor: pageOnDemand<EditorProps>(
      async () => (await import('../tables/CloudTableEditor.tsx')).CloudTableEditor,
    ),
  },
  docs: {
    name: 'docs',
    path: '/app/docs',
    hear: (ctl, listener) => ctl.onDocs(unlessPresence(listener)),
    icon: 'file',
    title: '云文档',
    groupTitle: '群文档',
    create: '新建文档',
    mine: '我的文档',
    inGroups: '参与的群文档',
    empty: '还没有文档。写一篇,可以分享给人,也可以挂到群里全员协作。',
    emptyGroup: '这个群还没挂文档。新建一篇,群里每个人都能一起编辑。',
    attach: '挂载已有文档',
    attachNote: '群里每个人都能查看和修改这篇文档,在手机上不能撤回。',
    nothingToAttach: '你名下没有可挂载的文档了',
    delete: '删除文档',
    deleteNote: '文档内容会被删除;7 天内可联系管理员恢复。',
    Editor: pageOnDemand<EditorProps>(
      async () => (await import('../documents/CloudDocEditor.tsx')).CloudDocEditor,
    ),
  },
}

/*
 * Looks up the Chinese text for a sync status and puts it through the given translator.
 */
import type { NotebookTranslate } from '../notebookTr.ts'
import type { SyncStatus } from '../store/Notebook.ts'

const texts: Record<SyncStatus, string> = {
  idle: '',
  saving: '保存中…',
  pending: '已暂存',
  synced: '已同步',
  offline: '离线',
}

export const syncText = (status: SyncStatus, tr: NotebookTranslate) => tr(texts[status])

/*
 * Shows the state of a folder draft: up to three notices and one line for the phase. The notices
 * don't exclude each other, so a stale draft on an offline computer shows both warnings. The texts
 * stay in Chinese until tr gets them here.
 */
import { useTr } from '#i18n/locale.ts'
import type { ProjectWorkspaceState } from '#relay/hosts/ProjectWorkspaceEntry.ts'
import { Notice } from '#ui/kit/Notice.tsx'
import styles from './ProjectFoldersSheet.module.css'

interface Props {
  state: ProjectWorkspaceState
  isOnline: boolean
  isEditable: boolean
  isStale: boolean
  isDirty: boolean
  /** What is wrong with what the user typed. */
  error: string | undefined
}

/** How the folders stand, and why they can't be changed or saved. */
export function ProjectStatus({ state, isOnline, isEditable, isStale, isDirty, error }: Props) {
  const tr = useTr()
  // What the user typed wrong comes first; an error of the state shows once that is undefined.
  const trouble = error ?? state.error
  const phase = phaseText(state, isDirty)
  return (
    <div className={styles.status}>
      {!isEditable && (
        <Notice tone="warning">
          {isOnline ? tr('任务运行中，只能查看目录') : tr('电脑离线，只能查看目录')}
        </Notice>
      )}
      {isStale && <Notice tone="warning">{tr('目录已在其他设备修改，请重新读取')}</Notice>}
      {trouble && <Notice tone="danger">{tr(trouble)}</Notice>}
      {phase && (
        <p className={styles.phase} role="status">
          {tr(phase)}
        </p>
      )}
    </div>
  )
}

/**
 * While saving or unknown, edits don't count; a saved state with new edits falls through to the
 * last line.
 */
function phaseText({ phase }: ProjectWorkspaceState, isDirty: boolean) {
  if (phase === 'saving') return '正在保存到电脑…'
  if (phase === 'unknown') return '保存结果未确认，请核对'
  if (phase === 'saved' && !isDirty) return '已保存到电脑'
  if (phase === 'loading') return '加载中…'
  return isDirty ? '尚未保存' : undefined
}

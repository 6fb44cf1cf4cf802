/*
 * Draws the sheet of actions for the approval centre and hands the chosen one back to its owner
 * through callbacks; listing all approvals and configuring them are offered to admins only.
 */
import { useTr } from '#i18n/locale.ts'
import { Row } from '#ui/kit/Row.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './ApprovalMenu.module.css'

/**
 * What archived holds is the state of the list now, so the entry offers the opposite of it.
 */
interface Props {
  isAdmin: boolean
  archived: boolean
  close: Close
  onAll: () => void
  onArchived: () => void
  onView: (view: 'compose' | 'types') => void
  onRefresh: () => void
}

export function ApprovalMenu({ isAdmin, archived, close, onAll, onArchived, onView, onRefresh }: Props) {
  const tr = useTr()
  // Wraps an action so that the sheet is told to close first; whatever the action opens then comes
  // after it.
  const first = (act: () => void) => () => {
    close()
    act()
  }
  return (
    <Sheet title={tr('审批中心菜单')} close={close}>
      <div className={styles.rows}>
        {isAdmin && <Row icon="file" title={tr('全部单据')} leads="nowhere" onClick={first(onAll)} />}
        <Row
          icon="folder"
          title={tr(archived ? '查看未归档' : '仅看已归档')}
          leads="nowhere"
          onClick={first(onArchived)}
        />
        <Row icon="plus" title={tr('发起审批')} leads="nowhere" onClick={first(() => onView('compose'))} />
        {isAdmin && (
          <Row
            icon="settings"
            title={tr('配置审批')}
            leads="nowhere"
            onClick={first(() => onView('types'))}
          />
        )}
        <Row icon="refresh" title={tr('刷新')} leads="nowhere" onClick={first(onRefresh)} />
      </div>
    </Sheet>
  )
}

/*
 * Draws two menus of management rows, one for the organisation's people as a whole and one for a
 * single department. Apart from deletion, a row changes nothing itself and just hands desk.sheet
 * or desk.openPage the next thing to show. Deletion asks for confirmation and then goes through
 * desk.runMemberOp. The rows are disabled while the desk is busy.
 */
import { useTr } from '#i18n/locale.ts'
import type { OaDepartment } from '#shared/office/members.ts'
import { Row } from '#ui/kit/Row.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { departmentOps } from '../memberOps.ts'
import type { SheetProps } from './MemberSheets.tsx'
import styles from './sheets.module.css'

/** What may be done about the organisation's people as a whole. */
export function DirectorySheet({ organisation, desk, close }: SheetProps) {
  const tr = useTr()
  const { busy } = useStore(desk)
  const { invites } = useStore(organisation)
  return (
    <Sheet title={tr('组织管理')} close={close}>
      <div className={styles.rows}>
        <Row title={tr('新建部门')} disabled={busy} onClick={() => desk.sheet.open({ kind: 'deptCreate' })} />
        <Row
          title={`${tr('待接受邀请')} · ${invites.length}`}
          disabled={busy}
          onClick={() => {
            // The invites are a page and not a sheet, so this sheet is closed explicitly; the row
            // above passes desk.sheet another kind instead.
            close()
            desk.openPage({ kind: 'invites' })
          }}
        />
      </div>
    </Sheet>
  )
}

export function DepartmentSheet({ desk, close, department }: SheetProps & { department: OaDepartment }) {
  const tr = useTr()
  const { busy } = useStore(desk)
  const confirm = useConfirm()
  const { id: dept, name } = department
  const remove = async () => {
    // The translated pieces enclose the name, which itself stays untranslated: "Sales" reads
    // 删除部门「Sales」？ followed by the note that its members become unassigned.
    const message = `${tr('删除部门「')}${name}${tr('」？成员会变为未分配，不会删人。')}`
    if (await confirm({ message, confirmText: tr('删除'), danger: true }))
      void desk.runMemberOp(departmentOps.remove(dept))
  }
  return (
    <Sheet title={`${name} · ${tr('部门管理')}`} close={close}>
      <div className={styles.rows}>
        <Row
          title={tr('重命名')}
          disabled={busy}
          onClick={() => desk.sheet.open({ kind: 'deptRename', dept })}
        />
        <Row
          title={tr('设主管')}
          disabled={busy}
          onClick={() => desk.sheet.open({ kind: 'deptLeader', dept })}
        />
      </div>
      <div className={styles.group}>
        <Row title={tr('删除部门')} danger leads="nowhere" disabled={busy} onClick={() => void remove()} />
      </div>
    </Sheet>
  )
}

/*
 * Fills EntrySheet for four texts: a member's real name, their job title, a department's changed
 * name and the name of a new department. Edits of something that exists start from its present
 * value in local state, while the name of a new department is kept on the desk. EntrySheet trims
 * the text and holds back a blank one unless mayBeEmpty is set; the result goes to
 * desk.runMemberOp.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { OaDepartment, OaMember } from '#shared/office/members.ts'
import { Chip } from '#ui/kit/Chip.tsx'
import { useStore } from '#ui/useStore.ts'
import { oaPersonWithAccount } from '../../approvals/approvalTexts.ts'
import { departmentOps, memberOps } from '../memberOps.ts'
import { EntrySheet } from './EntrySheet.tsx'
import type { SheetProps } from './MemberSheets.tsx'
import styles from './sheets.module.css'

const mostTitles = 6
const longestDepartmentName = 32

/**
 * mayBeEmpty lets a real name be cleared again. useState takes the member's value on the first
 * render only, so a change that arrives while the sheet is mounted doesn't overwrite the typing.
 */
export function RealNameSheet({ organisation, desk, close, member }: SheetProps & { member: OaMember }) {
  const tr = useTr()
  const { busy } = useStore(desk)
  const [value, setValue] = useState(member.realName)
  return (
    <EntrySheet
      title={tr('设置真实姓名')}
      subtitle={oaPersonWithAccount(member)}
      label={tr('真实姓名(企业内互见)')}
      value={value}
      onChange={setValue}
      mayBeEmpty
      busy={busy}
      onConfirm={(name) => void desk.runMemberOp(memberOps(organisation.path).setRealName(member, name))}
      close={close}
    />
  )
}

export function JobTitleSheet({ organisation, desk, close, member }: SheetProps & { member: OaMember }) {
  const tr = useTr()
  const { busy } = useStore(desk)
  const { jobTitles } = useStore(organisation)
  const [value, setValue] = useState(member.jobTitle)
  // The title equal to the field's text is dropped before the cut to mostTitles: with eight titles
  // and the second one in the field, the chips show the first and the third to seventh. A chip
  // merely fills the field; saving still takes the button or Enter.
  return (
    <EntrySheet
      title={tr('设置职位')}
      subtitle={oaPersonWithAccount(member)}
      label={tr('职位,如:财务总监')}
      value={value}
      onChange={setValue}
      mayBeEmpty
      busy={busy}
      onConfirm={(title) => void desk.runMemberOp(memberOps(organisation.path).setJobTitle(member, title))}
      close={close}
    >
      <div className={styles.titles}>
        {jobTitles
          .filter((title) => title !== value)
          .slice(0, mostTitles)
          .map((title) => (
            <Chip key={title} onClick={() => setValue(title)}>
              {title}
            </Chip>
          ))}
      </div>
    </EntrySheet>
  )
}

/**
 * mayBeEmpty is left out, so a name made of blanks can't be sent from here.
 */
export function RenameDepartmentSheet({
  desk,
  close,
  department,
}: SheetProps & { department: OaDepartment }) {
  const tr = useTr()
  const { busy } = useStore(desk)
  const [value, setValue] = useState(department.name)
  return (
    <EntrySheet
      title={tr('重命名')}
      label={tr('部门名称')}
      maxLength={longestDepartmentName}
      value={value}
      onChange={setValue}
      busy={busy}
      onConfirm={(name) => void desk.runMemberOp(departmentOps.rename(department.id, name))}
      close={close}
    />
  )
}

export function NewDepartmentSheet({ organisation, desk, close }: SheetProps) {
  const tr = useTr()
  const { busy, newDepartment } = useStore(desk)
  // The name is emptied in the callback and not at the tap, so it stays in the field while the
  // operation runs.
  const create = (name: string) =>
    desk.runMemberOp(memberOps(organisation.path).createDepartment(name), () =>
      desk.type({ newDepartment: '' }),
    )
  return (
    <EntrySheet
      title={tr('新建部门')}
      label={tr('部门名称')}
      placeholder={tr('新部门名称,如:销售部')}
      maxLength={longestDepartmentName}
      value={newDepartment}
      onChange={(text) => desk.type({ newDepartment: text })}
      confirm={tr('建部门')}
      busy={busy}
      onConfirm={(name) => void create(name)}
      close={close}
    />
  )
}

/*
 * Offers two searchable lists to pick from: a department for a member, and a leader for a
 * department. Both put a row for "none" first, mark the current choice as selected and send a tap
 * straight to desk.runMemberOp without asking again. Their rows are disabled while the desk is
 * busy. Matching departments are drawn in full, matching people just up to a growing count.
 */
import { useTr } from '#i18n/locale.ts'
import type { OaDepartment, OaMember } from '#shared/office/members.ts'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import { useStore } from '#ui/useStore.ts'
import { oaPersonWithAccount } from '../../approvals/approvalTexts.ts'
import { departmentOps, memberOps } from '../memberOps.ts'
import { activePeople, searchMembers } from '../memberRules.ts'
import type { SheetProps } from './MemberSheets.tsx'
import styles from './sheets.module.css'

/** The department of a member. */
export function DepartmentChoice({ organisation, desk, close, member }: SheetProps & { member: OaMember }) {
  const tr = useTr()
  const { busy } = useStore(desk)
  const { departments } = useStore(organisation)
  const search = useSearchBox()
  // Case is ignored on both sides: "sales" finds "Sales East" but not "Finance".
  const found = departments.filter(({ name }) => name.toLowerCase().includes(search.applied.toLowerCase()))
  const choose = (dept: string) =>
    void desk.runMemberOp(memberOps(organisation.path).setDepartment(member, dept))
  // The row for no department isn't part of found, so it stays visible, along with the no-match
  // text, under a search that finds nothing.
  return (
    <Sheet title={tr('设置部门')} subtitle={oaPersonWithAccount(member)} close={close} tall>
      <div className={styles.search}>
        <SearchField {...search.inputProps} placeholder={tr('搜索')} keepsFocus />
      </div>
      <div className={styles.rows}>
        <Row title={tr('未分部门')} selected={!member.deptId} disabled={busy} onClick={() => choose('')} />
        {found.map(({ id, name }) => (
          <Row
            key={id}
            title={name}
            selected={member.deptId === id}
            disabled={busy}
            onClick={() => choose(id)}
          />
        ))}
      </div>
      {found.length === 0 && <p className={styles.none}>{tr('没有匹配项')}</p>}
    </Sheet>
  )
}

/** Who leads a department. */
export function LeaderChoice({
  organisation,
  desk,
  close,
  department,
}: SheetProps & { department: OaDepartment }) {
  const tr = useTr()
  const { busy } = useStore(desk)
  const { members } = useStore(organisation)
  const search = useSearchBox()
  // count caps how many matches are drawn. end is the ref of the empty div after them, so that div
  // has to stay last.
  const { count, end } = useGrowingCount(search.applied)
  // A leader whom activePeople leaves out has no row. The row for "none" isn't selected then
  // either, as leader is still set.
  const people = activePeople(members)
  const leader = department.leader?.username
  const choose = (username: string) => void desk.runMemberOp(departmentOps.setLeader(department.id, username))
  // The title falls back from the real name to the user name, and the note avoids saying the
  // latter twice: "Li Wei" with "liwei" in Sales and no job title gets the note "liwei · Sales",
  // without a real name just "Sales".
  return (
    <Sheet title={`${department.name} · ${tr('设主管')}`} close={close} tall>
      <div className={styles.search}>
        <SearchField {...search.inputProps} placeholder={tr('搜索:姓名 / 部门 / 职位')} keepsFocus />
      </div>
      <div className={styles.rows}>
        <Row title={tr('未设')} selected={!leader} disabled={busy} onClick={() => choose('')} />
        {searchMembers(people, search.applied)
          .slice(0, count)
          .map(({ deptName, jobTitle, realName, username }) => (
            <Row
              key={username}
              title={realName || username}
              note={[realName && username, deptName, jobTitle].filter(Boolean).join(' · ')}
              selected={username === leader}
              disabled={busy}
              onClick={() => choose(username)}
            />
          ))}
        <div ref={end} />
      </div>
    </Sheet>
  )
}

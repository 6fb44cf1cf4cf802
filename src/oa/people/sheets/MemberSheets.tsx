/*
 * Picks the component for the sheet open on desk.sheet and gives it what it needs. Opened passes
 * the sheet and a close function to OpenSheet, which looks at whether the sheet carries a member,
 * a dept or neither. That decides both the table in which the kind is looked up and the record
 * fetched from the organisation's state.
 */
import { type Close, Opened } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import type { Organisation } from '../../Organisation.ts'
import type { MemberDesk, OaMemberSheet } from '../MemberDesk.ts'
import { findDepartment, findMember } from '../memberRules.ts'
import { ColleagueSheet } from './ColleagueSheet.tsx'
import { DepartmentChoice, LeaderChoice } from './choices.tsx'
import { DepartmentSheet, DirectorySheet } from './DepartmentSheet.tsx'
import { JobTitleSheet, NewDepartmentSheet, RealNameSheet, RenameDepartmentSheet } from './entries.tsx'
import { InviteSheet } from './InviteSheet.tsx'
import { MemberSheet } from './MemberSheet.tsx'

export interface SheetProps {
  organisation: Organisation
  desk: MemberDesk
  say: (text: string) => void
  close: Close
}

/**
 * The components in this table are given member and memberKey, so a kind belongs here when its
 * sheet carries a member.
 */
const memberSheets = {
  ops: MemberSheet,
  realName: RealNameSheet,
  job: JobTitleSheet,
  dept: DepartmentChoice,
}

const departmentSheets = {
  deptOps: DepartmentSheet,
  deptRename: RenameDepartmentSheet,
  deptLeader: LeaderChoice,
}

const otherSheets = {
  invite: InviteSheet,
  directoryOps: DirectorySheet,
  deptCreate: NewDepartmentSheet,
  agentAdd: ColleagueSheet,
}

/** Draws whatever sheet lies over the members. */
export const MemberSheets = (props: Omit<SheetProps, 'close'>) => (
  <Opened over={props.desk.sheet}>
    {(sheet, close) => <OpenSheet {...props} sheet={sheet} close={close} />}
  </Opened>
)

function OpenSheet({ sheet, ...props }: SheetProps & { sheet: OaMemberSheet }) {
  const { departments, members } = useStore(props.organisation)
  if ('member' in sheet) {
    const Content = memberSheets[sheet.kind]
    // The sheet holds just a key, so the member is looked up at each render and later changes
    // show. When findMember gives nothing, nothing is drawn.
    const member = findMember(members, sheet.member)
    return member && <Content {...props} member={member} memberKey={sheet.member} />
  }
  if ('dept' in sheet) {
    const Content = departmentSheets[sheet.kind]
    const department = findDepartment(departments, sheet.dept)
    return department && <Content {...props} department={department} />
  }
  const Content = otherSheets[sheet.kind]
  return <Content {...props} />
}

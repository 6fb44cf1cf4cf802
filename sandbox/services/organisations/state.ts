import { randomUUID } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { cast, organisation as juniper, type Name, type Person } from '../../core/cast.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { type ApprovalType, firstApprovalTypes } from './approvalTypes.ts'

export type Role = 'admin' | 'member' | 'owner'

export interface Member {
  /** Of the membership: whoever comes back has another one. */
  readonly id: string
  /** An AI colleague's is its name; "(已注销)" for somebody whose account is gone. */
  username: string
  realName: string
  jobTitle: string
  /** The id of a department; empty for none. */
  department: string
  role: Role
  /** May handle salaries. */
  payroll: boolean
  /** An AI colleague, by its id. */
  colleague?: string
  isDeleted?: true
}

export interface Department {
  readonly id: string
  name: string
  /** A user name; empty for none. */
  leader: string
}

export interface Invitation {
  username: string
  invitedBy: string
}

type NewMember = Pick<Member, 'username'> & Partial<Omit<Member, 'id'>>

/** One organisation: its people, and what they may file. Approvals, attendance and papers keep theirs beside it. */
export class Organisation {
  readonly members: Member[] = []
  readonly departments: Department[] = []
  readonly invitations: Invitation[] = []
  types: ApprovalType[] = []
  /** Its relay is of an older version, without whatever an answer's "capabilities" tell of. */
  isOld = false

  constructor(
    readonly id: string,
    public name: string,
  ) {}

  /** A person with an account here; no AI colleague. */
  member(username: string) {
    return this.people.find((member) => member.username === username)
  }

  /** Everybody with an account. */
  get people() {
    return this.members.filter(({ colleague, isDeleted }) => !colleague && !isDeleted)
  }

  get owner() {
    return this.members.find(({ role }) => role === 'owner')!
  }

  add(traits: NewMember) {
    const rest = { realName: '', jobTitle: '', department: '', role: 'member' as const, payroll: false }
    const member: Member = { id: `member-${randomUUID()}`, ...rest, ...traits }
    this.members.push(member)
    return member
  }

  /** Takes an invitation back, if there is one. */
  withdraw(username: string) {
    const at = this.invitations.findIndex((invitation) => invitation.username === username)
    return at >= 0 && this.invitations.splice(at, 1).length > 0
  }

  department(id: string) {
    return this.departments.find((department) => department.id === id)
  }

  addDepartment(name: string, leader = '') {
    const department: Department = { id: `dept-${randomUUID()}`, name, leader }
    this.departments.push(department)
    return department
  }

  /** As lists of approvers, readers and the like name somebody. */
  person(username: string) {
    const member = this.members.find((candidate) => candidate.username === username)
    return { username, realName: member?.realName ?? '', ...(member?.colleague && { agent: true as const }) }
  }
}

/** All organisations of a sandbox, by their ids. */
export const organisationsIn = stateOf((_: World) => {
  const founded = [foundJuniper(), foundFarHills(), foundCamp()]
  return new Map(founded.map((organisation) => [organisation.id, organisation]))
})

/** The organisations that an account belongs to. */
export const organisationsOf = (world: World, { name }: Account) =>
  [...organisationsIn(world).values()].filter((organisation) => organisation.member(name))

/** Tells the phones of some or all who work there that something changed. */
export function tellOffice(
  world: World,
  organisation: Organisation,
  event: 'notice' | 'org' | 'payslip' | 'report' | 'todo' | 'update',
  { approval, to = organisation.people.map(({ username }) => username) }: Audience = {},
) {
  for (const name of to) {
    const account = world.accounts.get(name)
    if (account)
      world.relay.push(account, { t: 'oa', event, org: organisation.id, ...(approval && { approval }) })
  }
}

interface Audience {
  approval?: string
  to?: readonly string[]
}

const staff = cast.flatMap((person: Person) => (person.job ? [{ ...person.job, ...person }] : []))

/** Where those of the cast who have a job work: 周敏 owns it, the demo account is an admin, Rachel pays the salaries. */
function foundJuniper() {
  const studio = new Organisation(juniper.id, juniper.name)
  const leaders: Record<string, Name> = { 产品部: 'demo', Finance: 'chen', 人事部: 'zhou' }
  const roles: Partial<Record<string, Role>> = { zhou: 'owner', demo: 'admin' }
  for (const { department: name, realName, title, username } of staff) {
    const known = studio.departments.find((department) => department.name === name)
    const department = known ?? studio.addDepartment(name, leaders[name])
    studio.add({
      username,
      realName,
      jobTitle: title,
      department: department.id,
      role: roles[username] ?? 'member',
      payroll: username === 'chen',
    })
  }
  studio.add({ username: '(已注销)', jobTitle: '实习生', isDeleted: true })
  studio.add({ username: '小满', jobTitle: '周报和文案', colleague: 'col-mia' })
  studio.types = firstApprovalTypes(studio.id, [studio.person('zhou'), studio.person('chen')])
  return studio
}

export const campId = 'org-camp'

/** Where 林夏 helps out; the demo account has nothing to do with it. */
function foundCamp() {
  const camp = new Organisation(campId, '野径营地')
  camp.add({ username: 'yuan', realName: '阿远', jobTitle: '营长', role: 'owner' })
  camp.add({ username: 'lin', realName: '林夏', jobTitle: '领队', role: 'admin' })
  camp.add({ username: 'ming', realName: '明明', jobTitle: '领队' })
  camp.types = firstApprovalTypes(camp.id, [camp.person('lin'), camp.person('yuan')])
  return camp
}

/** A small one that the demo account owns. */
function foundFarHills() {
  const club = new Organisation('org-far-hills', '远山读书会')
  club.add({ username: 'demo', realName: '叶知秋', jobTitle: '会长', role: 'owner' })
  club.add({ username: 'emma', realName: 'Emma Clarke' })
  return club
}

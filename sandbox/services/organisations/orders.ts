/*
 * Carries out control orders that found organisations and arrange who works there, who is invited
 * and what waits for approval. Founding builds the organisation completely, with staff accounts,
 * leaders, an owner and approval types, before registering it under an id that the reply hands
 * back. The other orders take such an id, find the organisation through organisationIn and change
 * it in place. Where people should notice, tellOffice follows the change.
 */
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { count, flag, object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { profileOf } from '../people/state.ts'
import { approvalsOf } from './approvals/Approvals.ts'
import { firstApprovalTypes } from './approvalTypes.ts'
import { Organisation, organisationsIn, tellOffice } from './state.ts'

const departments = [
  '销售部',
  '市场部',
  '研发部',
  '客服部',
  '仓储部',
  '行政部',
  '法务部',
  '门店一组',
  '门店二组',
]
const titles = ['专员', '主管', '工程师', '顾问', '店员', '助理', '会计']
/**
 * Spreading splits the string into single characters, each a surname.
 */
const surnames = [...'赵钱孙李周吴郑王冯陈褚卫蒋沈韩杨朱秦尤许']
const givenNames = [
  '晓东',
  '雨桐',
  '子涵',
  '建国',
  '思远',
  '佳怡',
  '明哲',
  '若兰',
  '志强',
  '梓萱',
  '海燕',
  '一鸣',
  '文静',
]

/**
 * Starts over when the list is used up: with nine departments, index 9 gives the first again. The
 * list must not be empty.
 */
const pick = <Row>(rows: readonly Row[], at: number) => rows[at % rows.length]!

/** An account without computers for each of them, the same in every large organisation. */
function crowd(world: World, size: number) {
  return Array.from({ length: size }, (_, at) => {
    const username = `staff${at + 1}`
    // An existing account is used again, so a second organisation employs the same staff1, staff2
    // and so on rather than failing or making new ones.
    const account = world.accounts.get(username) ?? world.addAccount(username, `sandbox-${username}`, [])
    // Adding the number of completed rounds shifts the given names. Index 0 gives 赵晓东; index 20 is
    // again 赵 but takes given name 21, which wraps to 8, 志强.
    const realName = pick(surnames, at) + pick(givenNames, Math.floor(at / surnames.length) + at)
    // A nickname that is already there is kept.
    profileOf(account).nickname ||= realName
    return { username, realName, jobTitle: pick(titles, at) }
  })
}

/**
 * The counter belongs to the module and not to a world, so ids go on rising across all worlds of
 * the process.
 */
let founded = 0

export const organisationOrders: Orders = {
  /** Founds an organisation in which the account has that role. People count with the account itself. */
  organisation: order(
    object({
      ...whose,
      name: optional(text),
      people: optional(count),
      role: optional(oneOf('admin', 'member', 'owner')),
    }),
    ({ account: name, people = 4, role = 'owner', name: title = '云杉连锁' }, world) => {
      const account = accountOf(world, name)
      const organisation = new Organisation(`org-${++founded}`, title)
      const rooms = departments.map((department) => organisation.addDepartment(department))
      const me = organisation.add({ username: account.name, realName: profileOf(account).nickname, role })
      // The account itself counts, so 300 people means 299 others. There are at least two others
      // even if fewer people are asked for, because the lines below need others[0] and others[1].
      const others = crowd(world, Math.max(people, 3) - 1).map((traits, at) =>
        organisation.add({ ...traits, department: pick(rooms, at).id }),
      )
      // The first nine others each lead the department that they were placed in, since both use
      // the same index. With fewer people the remaining departments have no leader.
      for (const [at, room] of rooms.entries()) room.leader = others[at]?.username ?? ''
      // Somebody has to own the organisation, so the first of the others does if the account does
      // not.
      if (role !== 'owner') others[0]!.role = 'owner'
      others[1]!.payroll = true
      // The approval types are given two people who exist by now, so this must come after the
      // staff were added.
      organisation.types = firstApprovalTypes(organisation.id, [
        organisation.person(others[0]!.username),
        organisation.person(others[1]!.username),
      ])
      organisationsIn(world).set(organisation.id, organisation)
      tellOffice(world, organisation, 'org', { to: [me.username] })
      return { org: organisation.id }
    },
    { 'An organisation of 300 people': { people: 300 } },
  ),

  /** Lets somebody work at an organisation, or changes their place there, be it to that of somebody else. */
  employ: order(
    object({
      ...whose,
      org: text,
      role: optional(oneOf('admin', 'member')),
      realName: optional(text),
      payroll: optional(flag),
      beside: optional(text),
    }),
    ({ account: name, beside, org, ...traits }, world) => {
      const organisation = organisationIn(world, org)
      const { name: username } = accountOf(world, name)
      // Without beside this is undefined, and so is the place below; Object.assign passes over it
      // and the department and title stay.
      const other = beside && organisation.member(accountOf(world, beside).name)
      const place = other && { department: other.department, jobTitle: other.jobTitle }
      // Changes the member who is there or adds one first, so the same order serves for hiring and
      // for moving.
      Object.assign(organisation.member(username) ?? organisation.add({ username }), traits, place)
      tellOffice(world, organisation, 'org')
    },
  ),

  /** Puts the part of the relay that serves an organisation back to an older version. */
  outdate: order(object({ org: text, on: flag }), ({ on, org }, world) => {
    // Only a mark is set. The handlers that read it, such as those for approval types and leave,
    // choose the shape of their replies by it.
    organisationIn(world, org).isOld = on
  }),

  /** Has a colleague ask somebody to have a paper sealed. */
  seal: order(object({ ...whose, org: text, paper: text }), ({ account, org, paper }, world) => {
    const organisation = organisationIn(world, org)
    const { name } = accountOf(world, account)
    // The request comes from the first person who is not the approver, so the organisation needs
    // somebody besides the named account.
    const { id } = approvalsOf(world, organisation).file({
      type: organisation.types.find((type) => type.name === '用印')!,
      initiator: organisation.people.find(({ username }) => username !== name)!.username,
      steps: [{ approvers: [name], mode: 'all' }],
      form: { paper },
    })
    return { approval: id }
  }),

  /** Has somebody invited to an organisation by its owner. */
  recruit: order(object({ ...whose, org: text }), ({ account: name, org }, world) => {
    const organisation = organisationIn(world, org)
    const { name: username } = accountOf(world, name)
    organisation.invitations.push({ username, invitedBy: organisation.owner.username })
    tellOffice(world, organisation, 'org', { to: [username] })
  }),
}

/**
 * An unknown id throws here, before an order has changed anything in the organisation.
 */
function organisationIn(world: World, id: string) {
  const organisation = organisationsIn(world).get(id)
  if (!organisation) throw new ShapeError(`there is no organisation ${id}`)
  return organisation
}

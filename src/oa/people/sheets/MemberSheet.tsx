/*
 * Shows one member's details and the actions that may be taken on them. oaMemberActions picks the
 * allowed actions from the organisation's state and the member, and a table turns each into a row.
 * The name, job and department actions open another sheet with the same memberKey, while role
 * changes and removal run from here through desk.runMemberOp. The action rows are disabled while
 * the desk is busy.
 */
import { useTr } from '#i18n/locale.ts'
import { isDeletedMember, type OaMember } from '#shared/office/members.ts'
import { Row } from '#ui/kit/Row.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { oaPersonWithAccount } from '../../approvals/approvalTexts.ts'
import { MemberFace, roleNames, shownName } from '../MemberList.tsx'
import { memberOps } from '../memberOps.ts'
import { type OaMemberAction, oaMemberActions } from '../memberRules.ts'
import type { SheetProps } from './MemberSheets.tsx'
import styles from './sheets.module.css'

interface Props extends SheetProps {
  member: OaMember
  memberKey: string
}

/** Who somebody is in the organisation, and what may be changed about them. */
export function MemberSheet({ organisation, desk, close, member, memberKey }: Props) {
  const tr = useTr()
  const { busy } = useStore(desk)
  const rights = useStore(organisation)
  const confirm = useConfirm()
  const { agent, deptName, jobTitle, role, username } = member
  const name = shownName(member, tr)
  // A deleted member goes by the shown name alone, others by the text of oaPersonWithAccount. Both
  // confirmations below use it to say who is meant.
  const whom = isDeletedMember(member) ? name : oaPersonWithAccount(member)
  const ops = memberOps(organisation.path)

  const remove = async () => {
    const message = [tr('确定把'), whom, tr('移出企业？')].join(' ')
    if (await confirm({ message, confirmText: tr('移出'), danger: true }))
      void desk.runMemberOp(ops.remove(member))
  }
  // A promotion is sent at once, whereas taking the admin role away asks first. Any role other
  // than admin takes the promotion path, so whether this row may appear at all rests with
  // oaMemberActions.
  const changeRole = async () => {
    if (role !== 'admin') return desk.runMemberOp(ops.setRole(member, 'admin'))
    const message = [tr('确定把'), whom, tr('降为普通成员？')].join(' ')
    if (await confirm({ message, confirmText: tr('取消管理员'), danger: true }))
      void desk.runMemberOp(ops.setRole(member, 'member'))
  }
  // Typed as a Record over OaMemberAction, so a new action doesn't compile until it has an entry
  // here. The titles are still untranslated; row puts them through tr.
  const actions: Record<OaMemberAction, { title: string; run: () => void; leads?: 'nowhere' }> = {
    realName: { title: '设置真实姓名', run: () => desk.sheet.open({ kind: 'realName', member: memberKey }) },
    jobTitle: { title: '设置职位', run: () => desk.sheet.open({ kind: 'job', member: memberKey }) },
    dept: { title: '设置部门', run: () => desk.sheet.open({ kind: 'dept', member: memberKey }) },
    role: {
      title: role === 'admin' ? '取消管理员' : '设为管理员',
      run: () => void changeRole(),
      leads: 'nowhere',
    },
    kick: { title: '移出企业', run: () => void remove(), leads: 'nowhere' },
  }
  const allowed = oaMemberActions(rights, member)
  const row = (action: OaMemberAction) => {
    const { leads, run, title } = actions[action]
    return (
      <Row
        key={action}
        title={tr(title)}
        danger={action === 'kick'}
        disabled={busy}
        {...(leads && { leads })}
        onClick={run}
      />
    )
  }
  // Removal is kept apart from the other actions, in a last group of its own. A group without rows
  // isn't drawn: with just kick allowed there is one group, with nothing allowed there is none.
  return (
    <Sheet title={tr('成员详情')} close={close}>
      <div className={styles.person}>
        <MemberFace member={member} size={56} />
        <span className={styles.name}>{name}</span>
        {agent && <Tag tone="ai">AI</Tag>}
      </div>
      <div className={styles.rows}>
        <Row short title={tr('账号')} value={isDeletedMember(member) ? name : username} />
        <Row short title={tr('职位')} value={jobTitle || tr('未设')} />
        <Row short title={tr('部门')} value={deptName || tr('未分部门')} />
        <Row short title={tr('角色')} value={tr(roleNames[role])} />
      </div>
      {allowed.some((action) => action !== 'kick') && (
        <div className={styles.group}>{allowed.filter((action) => action !== 'kick').map(row)}</div>
      )}
      {allowed.includes('kick') && <div className={styles.group}>{row('kick')}</div>}
    </Sheet>
  )
}

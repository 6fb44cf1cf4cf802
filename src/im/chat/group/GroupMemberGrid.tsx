/*
 * Shows the faces of a group's first members and AI agents on a card, together with the buttons
 * that open the member picker and the full member list. GroupMemberGrid divides a fixed number of
 * cells between faces and tools, hands people to PersonCell and draws agents itself; both end in
 * the plain Cell button. PersonCell works out name, role and bot mark and passes finished nodes
 * down, so Cell needs to know nothing about groups.
 */
import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver, useContacts } from '#people/contacts/useContacts.ts'
import { AgentAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { normalizeAccount, sameAccount } from '#shared/account/names.ts'
import { isBotContact } from '#shared/im/contacts.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Card } from '#ui/kit/Card.tsx'
import type { GroupMember, ImGroupInfo } from '../../data/groups/groupRecord.ts'
import { useIm } from '../../Im.ts'
import { useVisit } from '../ChatContext.ts'
import { useOpenPerson } from '../page/useOpenPerson.ts'
import styles from './GroupMemberGrid.module.css'
import { useGroup } from './useGroup.ts'

const faceSize = 48
const mostCells = 10

/**
 * The labels are keys for tr, translated where they are shown. The empty label of a plain member
 * is falsy, which is how PersonCell leaves the role mark out.
 */
export const roleLabels = { owner: '群主', admin: '管理员', member: '' }

/** Tells which members are bots. */
export function useIsBot() {
  // The hook returns a test rather than an answer, so a component calls it once at its top level
  // and may then apply the result to any number of members. Bot names are normalized on their way
  // into the set.
  const { bots } = useContacts(useIm().ctl)
  const myBots = new Set(bots.map(({ name }) => normalizeAccount(name)))
  return ({ kind, username }: GroupMember) => isBotContact({ username, kind, myBots })
}

/** The first members, and the ways to add and remove some. */
export function GroupMemberGrid({ info }: { info: ImGroupInfo }) {
  const tr = useTr()
  const { layers, pages } = useVisit()
  const { mayRemove } = useGroup()
  const all = info.members.length + info.agents.length
  // The tool cells count towards the limit: 10 leaves 8 faces for a user who may remove members
  // and 9 for one who may only add.
  const room = mostCells - (mayRemove ? 2 : 1)
  const members = info.members.slice(0, room)
  // People come first and agents get what they leave. With room for 8, 6 people leave 2 places,
  // while 20 people fill all 8 and the agents' slice is empty. The difference can't go below zero,
  // since members was cut to room.
  const agents = info.agents.slice(0, room - members.length)
  return (
    <Card>
      <div className={styles.grid}>
        {members.map((member) => (
          <PersonCell key={member.username} member={member} />
        ))}
        {agents.map(({ avatar, colleagueId, name }) => (
          <Cell
            key={colleagueId}
            face={<AgentAvatar name={name} avatar={avatar} size={faceSize} />}
            name={name}
            mark={<span data-ai>AI</span>}
            onOpen={() => layers.show({ kind: 'colleague', colleagueId })}
          />
        ))}
        <button
          type="button"
          className={styles.cell}
          aria-label={tr('添加成员')}
          onClick={() => pages.open({ kind: 'memberPicker', mode: 'add' })}
        >
          <span className={styles.tool}>
            <Icon name="plus" size={22} />
          </span>
          <span className={styles.name}>{tr('添加')}</span>
        </button>
        {mayRemove && (
          <button
            type="button"
            className={styles.cell}
            aria-label={tr('移出成员')}
            onClick={() => pages.open({ kind: 'memberPicker', mode: 'remove' })}
          >
            <span className={styles.tool}>
              <Icon name="minus" size={22} />
            </span>
            <span className={styles.name}>{tr('移出')}</span>
          </button>
        )}
      </div>
      <button type="button" className={styles.all} onClick={() => pages.open({ kind: 'members' })}>
        {tr('查看全部成员')} ({all})
        <Icon name="chevronRight" size={14} />
      </button>
    </Card>
  )
}

function PersonCell({ member }: { member: GroupMember }) {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const { displayNameOf } = useContactNameResolver(ctl)
  // The mark follows this test, but whether the cell opens depends on member.kind alone: a member
  // of kind 'bot' gets no onOpen.
  const isBot = useIsBot()(member)
  const open = useOpenPerson(member.username)
  const name = displayNameOf(member.username)
  const isMe = sameAccount(member.username, messaging.signIn.me)
  const role = roleLabels[member.role]
  return (
    <Cell
      face={<ImAvatar ctl={ctl} username={member.username} name={name} size={faceSize} bot={isBot} />}
      name={isMe ? `${name} (${tr('我')})` : name}
      mark={
        (role || isBot) && (
          <>
            {role && <span>{tr(role)}</span>}
            {isBot && <span>{tr('机器人')}</span>}
          </>
        )
      }
      onOpen={member.kind === 'bot' ? undefined : open}
    />
  )
}

interface CellProps {
  face: ReactNode
  name: string
  mark?: ReactNode
  onOpen?: () => void
}

/**
 * A cell without onOpen is a disabled button, so leaving the handler out is enough to make a face
 * inert.
 */
const Cell = ({ face, mark, name, onOpen }: CellProps) => (
  <button type="button" className={styles.cell} disabled={!onOpen} onClick={onOpen}>
    <span className={styles.face}>
      {face}
      {mark && <span className={styles.marks}>{mark}</span>}
    </span>
    <span className={styles.name}>{name}</span>
  </button>
)

/*
 * Draws members as rows that open by key, and exports the face and the shown name of a member
 * along with the words for the roles. The caller hands over two lists: the whole one gives the
 * keys, the narrowed one gives the rows. How many rows are drawn comes from useGrowingCount, whose
 * end marker lies below the last row.
 */
import { useTr } from '#i18n/locale.ts'
import { PersonRow } from '#people/rows/PersonRow.tsx'
import {
  isDeletedMember,
  type OaMember,
  type OaRole,
  oaMemberKey,
  oaMemberName,
} from '#shared/office/members.ts'
import type { Translate } from '#shared/text/translate.ts'
import { Avatar, IconFace } from '#ui/kit/Avatar.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import styles from './people.module.css'

export const roleNames: Record<OaRole, string> = { owner: '创建人', admin: '管理员', member: '成员' }

/**
 * A deleted account that still has a real name isn't nameless: it keeps that name and an ordinary
 * avatar.
 */
const isNameless = (member: OaMember) => isDeletedMember(member) && !member.realName

export const MemberFace = ({ member, size = 40 }: { member: OaMember; size?: number }) =>
  member.agent || isNameless(member) ? (
    <IconFace icon={member.agent ? 'robot' : 'userMinus'} size={size} />
  ) : (
    <Avatar name={oaMemberName(member)} account={member.username} size={size} />
  )

/** A deleted account has no name but the word for it. */
export const shownName = (member: OaMember, tr: Translate) =>
  isNameless(member) ? tr('(已注销)') : oaMemberName(member)

interface Props {
  /** Everybody: whose key is a place has it there. */
  all: readonly OaMember[]
  members: readonly OaMember[]
  /** What they were searched for. */
  query: string
  /** The whole list is of one department. */
  hidesDepartment?: boolean
  onOpen: (key: string) => void
}

export function MemberList({ all, members, query, hidesDepartment = false, onOpen }: Props) {
  const tr = useTr()
  const { count, end } = useGrowingCount(query)
  // A key can depend on the position, as "deleted:2" does, so it is taken from the place in the
  // whole list. Counted in a searched list, the same member would get another key and findMember
  // would miss the row. The map goes by object identity: members has to hold the very objects of
  // all.
  const keys = new Map(all.map((member, at) => [member, oaMemberKey(member, at)]))
  if (members.length === 0) return <p className={styles.state}>{tr(query ? '没有匹配的成员' : '暂无成员')}</p>
  return (
    <>
      {members.slice(0, count).map((member) => {
        const { agent, deptName, jobTitle, role, username } = member
        const key = keys.get(member)!
        const name = shownName(member, tr)
        return (
          <PersonRow
            key={key}
            face={<MemberFace member={member} />}
            name={name}
            label={`${name} · ${tr('成员详情')}`}
            tags={
              <>
                {agent && <Tag tone="ai">AI</Tag>}
                {role !== 'member' && <Tag>{tr(roleNames[role])}</Tag>}
              </>
            }
            note={[jobTitle, member.realName && username, hidesDepartment ? '' : deptName]
              .filter(Boolean)
              .join(' · ')}
            onClick={() => onOpen(key)}
          />
        )
      })}
      <div ref={end} />
      {count >= members.length && <p className={styles.end}>{tr('已显示全部成员')}</p>}
    </>
  )
}

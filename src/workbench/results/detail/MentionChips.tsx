/*
 * Shows a chip for those mentioned in a comment whom its text doesn't name, and renders nothing
 * when nobody is left over.
 */
import { findMentions } from '#shared/im/mentions.ts'
import { Tag } from '#ui/kit/Tag.tsx'
import type { GroupRosterEntry } from '../../people/groupRosterLoader.ts'
import { findRosterMember, mentionIdentity } from '../../people/mentionIdentity.ts'
import type { ResultComment } from '../../records/comment.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import styles from './discussion.module.css'

const kinds = { human: '成员', ai: 'AI 同事', bot: '机器人' } as const

interface Props {
  comment: Pick<ResultComment, 'mentions' | 'text'>
  members: readonly GroupRosterEntry[]
}

/** Those whom a comment notifies without naming them in its text. */
export function MentionChips({ comment: { mentions, text }, members }: Props) {
  const tr = useWorkbenchTr()
  const chips = mentions.flatMap((mention) => {
    const member = findRosterMember(members, mention)
    // A known member is looked for in the text by their own identity. For an unknown one, an `@`
    // in the text counts as naming them only while the roster is empty; otherwise they get a chip
    // with the label of their kind.
    const isTold = member
      ? findMentions(text, [mentionIdentity(member)]).length > 0
      : text.includes('@') && members.length === 0
    return isTold
      ? []
      : { key: `${mention.kind}:${mention.id}`, name: member?.name ?? tr(kinds[mention.kind]) }
  })
  if (chips.length === 0) return null
  return (
    <p className={styles.mentions}>
      {chips.map(({ key, name }) => (
        <Tag key={key} tone="ai">{`@${name}`}</Tag>
      ))}
    </p>
  )
}

/*
 * Picks what stands beside a chat's name by its kind: organisation and head count for a group, a
 * badge for an AI, the person's mark for a direct chat, nothing for file transfer. The kind comes
 * from chatKindOf, not from row.kind alone.
 */
import { useTr } from '#i18n/locale.ts'
import { PersonBadge } from '#people/contacts/PersonBadge.tsx'
import { useOrgDirectory, usePersonMarks } from '#people/contacts/useContacts.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { groupOrgBadge, groupOrgName } from '#shared/im/groups.ts'
import { Tag } from '#ui/kit/Tag.tsx'
import { AgentBadge } from '../../chat/AgentBadge.tsx'
import { chatKindOf } from '../../chat/chatKind.ts'
import { useIm } from '../../Im.ts'
import styles from './ChatTags.module.css'

/** What a chat's name needs beside it, in lists. */
export function ChatTags({ row }: { row: ImConversation }) {
  const tr = useTr()
  const { ctl } = useIm()
  const { orgs } = useOrgDirectory(ctl)
  const markOf = usePersonMarks(ctl)
  switch (chatKindOf(row.id, row)) {
    case 'group': {
      // Only needed when the organisation's name isn't found; the name says more and takes its
      // place.
      const badge = groupOrgBadge({ kind: row.kind, orgId: row.orgId, myOrgs: orgs })
      const orgName = groupOrgName(row.orgId, orgs)
      // The sum is taken before the ||, so 3 members and 2 agents give 5, and a sum of 0 shows
      // nothing instead of a zero.
      return (
        <>
          {orgName ? (
            <Tag long>{orgName}</Tag>
          ) : (
            badge && <Tag>{tr(badge.kind === 'org' ? '企业群' : '个人群')}</Tag>
          )}
          <span className={styles.count}>{row.memberCount + row.agentCount || ''}</span>
        </>
      )
    }
    case 'colleague':
      return <AgentBadge />
    case 'assistant':
      return <AgentBadge assistant />
    case 'fileTransfer':
      return null
    case 'direct':
      return <PersonBadge mark={markOf(row.peer, { flag: row.peerBot })} />
  }
}

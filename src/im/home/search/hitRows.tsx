/*
 * Draws the result rows of a search: a person, a group, or a chat in which messages answer, each
 * laid out by PersonRow. What matched arrives through the props, as texts with the ranges to light
 * up in them, so nothing here searches or ranks. A click on a person or group goes straight to the
 * chat. A message row opens the chat at the message if it is the only one, and otherwise hands the
 * conversation to its caller. Conversations are looked up in the listed and in the unlisted rows,
 * since a hit may belong to either.
 */
import { useTr } from '#i18n/locale.ts'
import { PersonBadge } from '#people/contacts/PersonBadge.tsx'
import { useContactNameResolver, useOrgDirectory, usePersonMarks } from '#people/contacts/useContacts.ts'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { PersonRow } from '#people/rows/PersonRow.tsx'
import { formatChatTime } from '#shared/im/chatTimes.ts'
import { isDirectChat } from '#shared/im/conversationIds.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { groupOrgName } from '#shared/im/groups.ts'
import type { ContactField, ContactMatch } from '#shared/names/matchContact.ts'
import type { GroupMatch } from '#shared/names/matchGroup.ts'
import type { Range } from '#shared/names/query.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import { ChatFace } from '../../ChatFace.tsx'
import type { ChatHit } from '../../data/search/ImSearch.ts'
import { chatHitPreview, type SearchContact } from '../../data/search/imSearchSections.ts'
import { useIm } from '../../Im.ts'
import { useConversationTitles } from '../../useChatTitle.ts'
import { ChatTags } from '../chats/ChatTags.tsx'
import { Highlighted } from './Highlighted.tsx'
import styles from './search.module.css'

/**
 * The Record type demands a label for each ContactField, so a new field doesn't compile until it
 * has one here. The values are source texts that still go through tr when they are shown.
 */
const fieldLabels: Record<ContactField, string> = {
  remark: '备注',
  realName: '企业真名',
  nickname: '昵称',
  account: '账号',
}

interface ContactProps {
  row: SearchContact
  match: ContactMatch
}

/** Somebody whom a search has found. */
export function ContactResultRow({ row, match: { name, ranges, via } }: ContactProps) {
  const tr = useTr()
  const { ctl, places } = useIm()
  const mark = usePersonMarks(ctl)(row.account, { flag: row.bot })
  const { subtitleOf } = useContactNameResolver(ctl)
  const { ownDevices } = row
  // This return stands below the hooks because React needs the same hooks in the same order on
  // each render. A row with ownDevices is opened by its conversation id instead of an account, and
  // gets neither badge nor note.
  if (ownDevices)
    return (
      <PersonRow
        face={<ChatFace conv={ownDevices.id} row={ownDevices} title={name} size={40} />}
        name={<Highlighted text={name} ranges={ranges} />}
        onClick={() => places.openChat(ownDevices.id)}
      />
    )
  // Where the match has `via`, the note names that field and lights up the ranges of its own text,
  // which are separate from those of the name. Without it the note is the subtitle, and for a bot
  // it is false, which React draws as nothing.
  return (
    <PersonRow
      face={<ImAvatar ctl={ctl} username={row.account} name={name} size={40} bot={mark === 'bot'} />}
      name={<Highlighted text={name} ranges={ranges} />}
      tags={<PersonBadge mark={mark} />}
      note={
        via ? (
          <>
            {tr(fieldLabels[via.field])}：<Highlighted text={via.text} ranges={via.ranges} />
          </>
        ) : (
          mark !== 'bot' && subtitleOf(row.account)
        )
      }
      onClick={() => places.openDirectChat(row.account)}
    />
  )
}

/**
 * How many found members a group row names. The suffix gives the whole total and not the rest:
 * with a memberTotal of 5, two names are followed by 等 5 人. With a total of 2 there is no suffix.
 */
const namedMembers = 2

export function GroupResultRow({ row, match }: { row: ImConversation; match: GroupMatch }) {
  const tr = useTr()
  const { places } = useIm()
  // A match can come without nameRanges; the group's name is then drawn with nothing lit up.
  const { memberTotal, members, name, nameRanges = [] } = match
  return (
    <PersonRow
      face={<ChatFace conv={row.id} row={row} title={name} size={40} />}
      name={<Highlighted text={name} ranges={nameRanges} />}
      tags={<ChatTags row={row} />}
      note={
        members.length > 0 && (
          <>
            {tr('包含')}：
            {members.slice(0, namedMembers).map((member, at) => (
              <span key={member.key}>
                {at > 0 && '、'}
                <Highlighted text={member.name} ranges={member.ranges} />
              </span>
            ))}
            {memberTotal > namedMembers && ` ${fillPlaceholders(tr('等 {n} 人'), { n: memberTotal })}`}
          </>
        )
      }
      onClick={() => places.openChat(row.id)}
    />
  )
}

/** What a conversation is called among the hits, also when nobody knows. */
export function useResultLabel() {
  const tr = useTr()
  // Subscribing here lets labels follow the chats as they change, and the function returned below
  // can then be called for any number of conversations without breaking the rules of hooks.
  const { rows, unlisted } = useStore(useIm().messaging.chats)
  const titleOf = useConversationTitles()
  return (conv: string) => {
    // Listed rows come first, so a conversation that is in both lists is named after its listed
    // row.
    const row = [...rows, ...unlisted].find(({ id }) => id === conv)
    return row ? titleOf(row) : tr('聊天记录')
  }
}

interface MessageProps {
  hit: ChatHit
  /**
   * Positions in the text that chatHitPreview makes of the hit, so they have to be worked out
   * against that text.
   */
  ranges: readonly Range[]
  /** Several messages of this chat answer. */
  onMany: (conv: string) => void
}

/** A chat in which something was said that answers. */
export function MessageResultRow({ hit, ranges, onMany }: MessageProps) {
  const tr = useTr()
  const today = useToday()
  const { ctl, messaging } = useIm()
  const openAt = useOpenAt()
  const { chats } = messaging
  // Here too the listed row wins. It stays undefined when neither list has the conversation, and
  // what follows allows for that: the face is then a plain Avatar made from the label, and there
  // is no organization to show.
  const row = useStore(
    chats,
    ({ unlisted }) => chats.find(hit.conv) ?? unlisted.find(({ id }) => id === hit.conv),
  )
  const searchResultLabel = useResultLabel()
  const label = searchResultLabel(hit.conv)
  // A hook can't be skipped, so a chat without a peer passes an empty account. The badge below
  // also asks isDirectChat, which keeps whatever comes back for a group from being shown.
  const mark = usePersonMarks(ctl)(row?.peer ?? '', { flag: row?.peerBot })
  const orgName = groupOrgName(row?.orgId, useOrgDirectory(ctl).orgs)
  const { conv, count, latest } = hit
  // The time and the place to open both come from `latest`. With a count of 1 a click goes to that
  // message; with 4 the row tells the number and onMany takes over, as one position couldn't stand
  // for all four.
  return (
    <PersonRow
      face={
        row ? <ChatFace conv={conv} row={row} title={label} size={40} /> : <Avatar name={label} size={40} />
      }
      name={label}
      tags={
        <>
          {isDirectChat(conv) && mark === 'bot' && <PersonBadge mark={mark} />}
          {orgName && <Tag long>{orgName}</Tag>}
          <span className={styles.time}>{formatChatTime(latest.at, false, today)}</span>
        </>
      }
      note={
        <>
          <span className={styles.words}>
            <Highlighted text={chatHitPreview(hit, tr)} ranges={ranges} />
          </span>
          {count > 1 && (
            <span className={styles.second}>
              {fillPlaceholders(tr('共 {n} 条相关聊天记录'), { n: count })}
            </span>
          )}
        </>
      }
      onClick={() => (count > 1 ? onMany(conv) : openAt(conv, latest.seq))}
    />
  )
}

/** Opens a chat at a message. One that isn't in the list may be new, or deleted from there. */
export function useOpenAt() {
  const { messaging, places } = useIm()
  return (conv: string, seq: number) => {
    // The refresh isn't awaited, so the chat opens at once and doesn't depend on how long the list
    // takes.
    if (!messaging.chats.find(conv)) void messaging.chats.refreshConversations()
    places.openChat(conv, seq)
  }
}

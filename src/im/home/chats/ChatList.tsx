/*
 * Draws the user's conversations as a list of equally high rows, of which only a stretch exists in
 * the page. The stored rows are filtered and sorted by chatEntries; the scroll position divided by
 * the row height then picks the slice to draw, while the container's minHeight and paddingTop
 * stand in for the rest. Title, tags and preview are worked out here, so ChatRow only lays them
 * out. A tap goes to places.openChat, and a hold opens one action sheet that the whole list
 * shares.
 */
import { type RefObject, useDeferredValue, useRef } from 'react'
import { useCloudAssistants } from '#hosts/assistants/useAssistantHosts.ts'
import { useHosts, useHostsState } from '#hosts/list/useHosts.ts'
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver, useContacts, usePersonMarks } from '#people/contacts/useContacts.ts'
import { knownColleagues } from '#people/roster/Roster.ts'
import { useColleagueDistinction } from '#people/roster/useColleagueNotes.ts'
import { useColleagues } from '#people/roster/useColleagues.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { repeated } from '#shared/text/repeated.ts'
import { LiveDots } from '#ui/kit/Dot.tsx'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import type { Point } from '#ui/kit/Menu.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { RowBoundary } from '#ui/RowBoundary.tsx'
import { useVisibleStretch } from '#ui/scroll/useVisibleStretch.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useConversationTitles } from '../../useChatTitle.ts'
import { textScale } from '../contacts/textScale.ts'
import { ChatRow } from './ChatRow.tsx'
import { ChatTags } from './ChatTags.tsx'
import { ConversationActionSheet } from './ConversationActionSheet.tsx'
import { chatEntries } from './chatEntries.ts'
import { chatPreview, privatePreview } from './chatPreview.ts'
import { RowAhead } from './RowAhead.tsx'
import { useChatScale } from './useChatScale.ts'
import { useIsNarrow } from './useIsNarrow.ts'

/** A row has room for its face, and for two lines as large as phone and user want them. */
const rowHeightFor = (scale: number) => Math.round(Math.max(24 + 48 * scale, 28 + 44 * scale * textScale()))

/** The user's conversations. Only those in sight are drawn. */
export function ChatList({ scroller }: { scroller: RefObject<HTMLElement | null> }) {
  const tr = useTr()
  const { ctl, messaging, places } = useIm()
  // After an outage all of it may be new: whoever taps or types meanwhile is served first.
  const { hasFailed, isLoaded, rows } = useDeferredValue(useStore(messaging.chats))
  const { working } = useStore(messaging.privateRuns.live)
  const current = useStore(messaging.openChat, ({ conv }) => conv)
  const colleagues = knownColleagues(useColleagues(ctl))
  const colleagueDistinctionOf = useColleagueDistinction(ctl)
  const clouds = useCloudAssistants(ctl)
  const hosts = useHosts(ctl)
  // Until this is settled chatEntries gets undefined for the hosts, not a list that may lack some:
  // a chat whose computer isn't read yet would otherwise drop out of the list.
  const areHostsKnown = useHostsState(ctl) === 'settled'
  const titleOf = useConversationTitles()
  const { blocked } = useContacts(ctl)
  const { displayNameOf, subtitleOf } = useContactNameResolver(ctl)
  const markOf = usePersonMarks(ctl)
  // Holds the row together with the place of the mouse, since the sheet is drawn once below the
  // list and not inside each row.
  const held = useOver<{ row: ImConversation; at?: Point | undefined }>()
  const list = useRef<HTMLDivElement>(null)
  // top and bottom bound what is drawn, seen bounds what RowAhead must draw without delay.
  const { top, bottom, seen } = useVisibleStretch(scroller, list)
  const scale = useChatScale()
  const rowHeight = rowHeightFor(scale)
  // The threshold grows with the scale, as the words do: 344 at scale 1, 494 at scale 1.5.
  const isNarrow = useIsNarrow(list, 44 + 300 * scale)
  // Conversations with a failed entry in the outbox. Entries without an error give an empty array,
  // which flatMap drops, and several failures in one chat become a single id in the set.
  const unsent = new Set(
    useStore(messaging.outbox.queue).entries.flatMap(({ convKey, error }) =>
      error ? messaging.threads.currentId(convKey) : [],
    ),
  )

  // From here on positions count in entries, not in rows: filtering and sorting have changed them.
  const entries = chatEntries(rows, {
    colleagues,
    hosts: areHostsKnown ? hosts : undefined,
    clouds,
  })
  // Names that more than one direct chat shows. Groups and AI chats don't count, so a group called
  // like a person gives that person no extra tag.
  const namesakes = repeated(
    entries.flatMap(({ kind, peer }) => (kind === 'direct' ? displayNameOf(peer) : [])),
  )
  // Gives something falsy when there is nothing to tell apart, and the tag is then left out.
  const positionOf = ({ colleagueId, kind, peer }: ImConversation) =>
    kind === 'direct'
      ? namesakes.has(displayNameOf(peer)) && subtitleOf(peer)
      : colleagueDistinctionOf(colleagueId)
  // With rows 72 high, top 1000 and bottom 1800 give from 13 and to 25: rows 13 to 24 are drawn
  // below a padding of 936.
  const from = Math.max(0, Math.floor(top / rowHeight))
  // Never less than from, because slice would count a negative end from the end of the list.
  const to = Math.max(from, Math.ceil(bottom / rowHeight))
  // Takes a position in entries, hence from + at below. A row that merely touches the edge doesn't
  // count as seen.
  const isSeen = (at: number) => (at + 1) * rowHeight > seen.top && at * rowHeight < seen.bottom
  const { me } = messaging.signIn
  const around = { me, blocked, displayNameOf, isBot: (account: string) => markOf(account) === 'bot', tr }
  // In a chat with an AI there is no sender to name, so the plain text is wrapped to fit the shape
  // that ChatRow expects.
  const previewOf = (row: ImConversation) =>
    row.colleagueId || row.assistantHostId ? { text: privatePreview(row, around) } : chatPreview(row, around)

  // The key is the conversation's id and not its position, so a row keeps its state, such as being
  // drawn already, when a new message moves it up.
  return (
    <div ref={list} style={{ minHeight: entries.length * rowHeight, paddingTop: from * rowHeight }}>
      {entries.length === 0 && <NoChats isLoaded={isLoaded} hasFailed={hasFailed} />}
      {entries.slice(from, to).map((row, at) => (
        <RowBoundary key={row.id} record={row}>
          <RowAhead isSeen={isSeen(from + at)} height={rowHeight}>
            <ChatRow
              row={row}
              title={titleOf(row)}
              tags={
                <>
                  <ChatTags row={row} />
                  {positionOf(row) && <Tag long>{positionOf(row)}</Tag>}
                  {working.has(row.id) && <LiveDots label={tr('正在处理')} />}
                </>
              }
              preview={previewOf(row)}
              hasFailed={unsent.has(row.id)}
              height={rowHeight}
              faceSize={Math.round(48 * scale)}
              tagsBeside={!isNarrow || row.kind !== 'group' ? 'name' : scale > 1 ? 'nothing' : 'preview'}
              isOpen={row.id === current}
              onOpen={({ id }) => places.openChat(id)}
              onHold={(row, at) => held.open({ row, at })}
            />
          </RowAhead>
        </RowBoundary>
      ))}
      <Opened over={held}>
        {(held, close) => <ConversationActionSheet {...held} title={titleOf(held.row)} close={close} />}
      </Opened>
    </div>
  )
}

/**
 * Fills the list when it has no entries. While nothing is loaded and nothing has failed a skeleton
 * is shown, as chats may still come. Once loaded, the list really is empty, even if a later
 * attempt failed; only a failure before any loading blames the connection.
 */
function NoChats({ isLoaded, hasFailed }: { isLoaded: boolean; hasFailed: boolean }) {
  const tr = useTr()
  if (!isLoaded && !hasFailed) return <ConversationSkeleton />
  const text = isLoaded
    ? '还没有会话 —— 点右上角 + 加个好友吧'
    : '连不上服务器,这里显示的是本机缓存 —— 恢复网络后会自动补齐'
  return <EmptyState scene="message" text={tr(text)} />
}

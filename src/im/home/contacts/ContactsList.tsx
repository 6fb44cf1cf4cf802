/*
 * Draws the parts of the contacts list: the long run of people, the user's AIs and bots, and the
 * closing line with the totals. The people come as flat items with their positions worked out
 * beforehand, so that a slice of them can be drawn at the right height; the other parts are drawn
 * whole. Rows report what they want opened through onSheet and hold no sheet themselves. The
 * wording for empty places is shared with the search, so that a list still loading isn't taken for
 * an empty one.
 */
import type { ReactNode, RefObject } from 'react'
import { useAssistantHosts } from '#hosts/assistants/useAssistantHosts.ts'
import { useTr } from '#i18n/locale.ts'
import type { ContactsView } from '#people/contacts/Contacts.ts'
import type { BotAccount } from '#people/contacts/contactRecords.ts'
import { useContacts, useOrgDirectory } from '#people/contacts/useContacts.ts'
import { withoutOaColleagues } from '#people/roster/colleague.ts'
import { useColleagues } from '#people/roster/useColleagues.ts'
import { ListHead } from '#people/rows/PersonRow.tsx'
import type { OrgEntry } from '#shared/office/orgDirectory.ts'
import { counted, type Translate } from '#shared/text/translate.ts'
import { useVisibleStretch } from '#ui/scroll/useVisibleStretch.ts'
import { useIm } from '../../Im.ts'
import { AssistantRow, ColleagueRow } from '../aiRows.tsx'
import { BotRow, FriendRow, MemberRow } from './ContactRows.tsx'
import type { ContactSheet } from './ContactSheets.tsx'
import { type ContactItem, contactTally, itemsWithin } from './contactItems.ts'
import styles from './contacts.module.css'

interface PeopleProps {
  items: readonly ContactItem[]
  /** Where each of them begins, and where the last one ends. */
  tops: readonly number[]
  /**
   * The element that scrolls. Measured against the list, it tells which stretch of the list is in
   * sight.
   */
  scroller: RefObject<HTMLElement | null>
  /**
   * Set on the outer box of the people, which has its full height even while few rows are in it.
   */
  list: RefObject<HTMLDivElement | null>
  onSheet: (sheet: ContactSheet) => void
}

/** Colleagues by letter and friends. There can be thousands: only those in sight are drawn. */
export function PeopleList({ items, list, onSheet, scroller, tops }: PeopleProps) {
  // With tops of 0, 40, 72 and 132 there are three items. If from is 1 and to is 3, the box is 132
  // high, a padding of 40 stands in for the first item, and the two drawn are 72 - 40 = 32 and 132
  // - 72 = 60 high. The tops therefore need one entry more than the items, and must agree with the
  // real heights of the rows.
  const { from, to } = itemsWithin(tops, useVisibleStretch(scroller, list))
  return (
    <div ref={list} style={{ height: tops.at(-1), paddingTop: tops[from] }}>
      {items.slice(from, to).map((item, at) => (
        <div key={item.key} style={{ height: tops[from + at + 1]! - tops[from + at]! }}>
          <PeopleItem item={item} onSheet={onSheet} />
        </div>
      ))}
    </div>
  )
}

/**
 * Also used by the search for people found by their work, so it must not count on standing inside
 * PeopleList.
 */
export function PeopleItem({ item, onSheet }: { item: ContactItem } & Pick<PeopleProps, 'onSheet'>) {
  switch (item.kind) {
    case 'head':
      // A count of zero is left out, not shown as 0.
      return <ListHead title={item.title} count={item.count || undefined} />
    case 'letter':
      return <h3 className={styles.letter}>{item.letter}</h3>
    case 'member':
      return <MemberRow member={item.member} />
    case 'friend': {
      // The pencil goes straight to the remark sheet, while a long press opens the menu at the
      // finger.
      const { kind, username } = item.friend
      return (
        <FriendRow
          username={username}
          kind={kind}
          onRemark={() => onSheet({ kind: 'remark', username })}
          onHold={(at) => onSheet({ kind: 'friend', username, at })}
        />
      )
    }
  }
}

/** What stands where there is nobody to list. Until the relay has told, that may only seem so. */
export const nobodyText = (
  { isLacking }: Pick<ContactsView, 'isLacking'>,
  isKnown: boolean,
  text: string,
  tr: Translate,
) => (isKnown ? text : tr(isLacking ? '加载失败' : '加载中…'))

/** Why a search may not find somebody who is there all the same. */
export function useMissingPeople() {
  // Gives an empty string once both friends and directory are known, which callers take as "nobody
  // is missing". Before that it gives the loading text, or the failure text if either source has
  // failed.
  const tr = useTr()
  const { ctl } = useIm()
  const { areFriendsKnown, isLacking } = useContacts(ctl)
  const { error, isKnown } = useOrgDirectory(ctl)
  return nobodyText({ isLacking: isLacking || error !== '' }, areFriendsKnown && isKnown, '', tr)
}

/**
 * Takes just the parts of the contacts that it reads, which are the bots and how far loading has
 * come.
 */
interface OthersProps extends Pick<PeopleProps, 'onSheet'> {
  contacts: Pick<ContactsView, 'bots' | 'isLacking' | 'isReady'>
}

/** The user's assistants, AI colleagues and bots. */
export function AiList({ contacts, onSheet }: OthersProps) {
  const tr = useTr()
  const { ctl } = useIm()
  const hosts = useAssistantHosts(ctl)
  // Tally filters its colleagues in the same way, so the number at the end agrees with the rows
  // here.
  const colleagues = withoutOaColleagues(useColleagues(ctl).rows)
  // The bots' part is there even without bots, unlike the two above it, because it tells how to
  // make one. Its count is left out while nothing has arrived: no bots and not ready gives no
  // number, no bots but ready gives 0, and bots that are there before all is ready are counted
  // already.
  const { bots, isReady } = contacts
  return (
    <>
      {hosts.length > 0 && (
        <Part title={tr('我的助理')} count={hosts.length}>
          {hosts.map((host) => (
            <AssistantRow
              key={host.device}
              host={host}
              note={tr(host.online ? '在线' : '离线')}
              onOpen={() => onSheet({ kind: 'assistant', device: host.device })}
            />
          ))}
        </Part>
      )}
      {colleagues.length > 0 && (
        <Part title={tr('我的 AI 同事')} count={colleagues.length}>
          {colleagues.map((colleague) => (
            <ColleagueRow key={colleague.id} colleague={colleague} />
          ))}
        </Part>
      )}
      <Part title={tr('机器人')} count={isReady || bots.length ? bots.length : undefined}>
        {bots.length === 0 && (
          <p className={styles.none}>
            {nobodyText(contacts, isReady, tr('还没有机器人 —— 点右上角 + 创建'), tr)}
          </p>
        )}
        {bots.map((bot) => (
          <BotRow key={bot.id} name={bot.name} onHold={(at) => onSheet({ kind: 'bot', bot, at })} />
        ))}
      </Part>
    </>
  )
}

const Part = ({
  title,
  count,
  children,
}: {
  /**
   * The title and count go to the head as they are, so an undefined count leaves the number out.
   */
  title: string
  count: number | undefined
  children: ReactNode
}) => (
  <section>
    <ListHead title={title} count={count} />
    {children}
  </section>
)

/**
 * The keys must be those of the tally, and their order is the order in which the totals are shown.
 */
const units = { friends: '个好友', mates: '个同事', bots: '个机器人', colleagues: '个 AI 同事' } as const

/**
 * Asks for no more of a friend than the username, so whole contact records fit as well.
 */
interface TallyProps {
  contacts: { friends: readonly { username: string }[]; bots: readonly BotAccount[] }
  orgs: readonly OrgEntry[]
}

/** How many people that makes, and by which name others find the user. */
export function Tally({ contacts, orgs }: TallyProps) {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const { me } = messaging.signIn
  const colleagues = withoutOaColleagues(useColleagues(ctl).rows)
  // The user's own name goes in along with the friends and members, for the tally to take into
  // account.
  const tally = contactTally({ ...contacts, me, orgs, colleagues })
  // Kinds with nobody in them are dropped: 3 friends, 0 mates and 2 bots leave two parts with one
  // dot between them. If none is left, the line break goes too and the username stands alone.
  const known = Object.entries(units).filter(([kind]) => tally[kind as keyof typeof units] > 0)
  return (
    <p className={styles.end}>
      {known.map(([kind, unit]) => counted(tally[kind as keyof typeof units], tr(unit))).join(' · ')}
      {known.length > 0 && <br />}
      {tr('我的用户名')}: <b>{me}</b> —— {tr('告诉朋友这个名字,对方就能加你')}
    </p>
  )
}

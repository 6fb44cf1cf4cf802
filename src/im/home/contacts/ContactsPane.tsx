/*
 * Puts the contacts page together: a search field over either the full list or the search results,
 * an alphabet bar beside the list, and the sheet that lies over both. Contacts and directory are
 * flattened into items, whose computed tops serve the drawing of the list as well as the jump to a
 * letter. The typed text drives the field and the back handler, while a deferred copy decides what
 * is shown below. Scroll position is remembered per user, and pending friend requests can override
 * it when the page comes into sight.
 */
import { useContext, useDeferredValue, useEffect, useRef } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { useContactNameResolver, useContacts, useOrgDirectory } from '#people/contacts/useContacts.ts'
import { alphabetIndexFor } from '#shared/names/alphabetIndex.ts'
import { isSearchableQuery } from '#shared/names/query.ts'
import { AlphabetIndexBar } from '#ui/alphabet/AlphabetIndexBar.tsx'
import { useMiniAppPullDown } from '#ui/floor/useMiniAppPullDown.ts'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { PaneActiveContext, useBackHandlerWhen, useSubscreenOpen } from '#ui/layers/back.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useScrollMemory } from '#ui/scroll/useScrollMemory.ts'
import { useIm } from '../../Im.ts'
import { HomePane } from '../HomePane.tsx'
import { type ContactSheet, ContactSheets } from './ContactSheets.tsx'
import { AiList, nobodyText, PeopleList, Tally } from './ContactsList.tsx'
import { ContactsSearch } from './ContactsSearch.tsx'
import { contactItems, itemTops, lettersIn } from './contactItems.ts'
import own from './contacts.module.css'
import { IncomingRequests, OutgoingRequests } from './FriendRequests.tsx'
import { textScale } from './textScale.ts'

/** As the rows' styles make them, where texts have their usual size. */
const itemHeights = (scale: number) => ({
  head: 20 + 20 * scale,
  letter: 12 + 20 * scale,
  row: 16 + 44 * scale,
})

/** Everybody whom the user can reach. */
export function ContactsPane() {
  const tr = useTr()
  const locale = useLocale()
  const { ctl, messaging } = useIm()
  const { me } = messaging.signIn
  const contacts = useContacts(ctl)
  const { orgs } = useOrgDirectory(ctl)
  const { applied, clear, inputProps } = useSearchBox()
  const text = inputProps.value
  // One place for the open sheet: rows, results and the sheets themselves all open through it, so
  // a new one takes the place of the last.
  const sheet = useOver<ContactSheet>()
  // What is typed shows first, what it finds a moment later.
  const query = useDeferredValue(applied)
  // Judged by the deferred query, so the list gives way to the results in the same render that has
  // them. A text too short to search for leaves the list standing.
  const isSearching = isSearchableQuery(query)
  const scroller = useRef<HTMLDivElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const isInSight = useContext(PaneActiveContext)
  // The place is kept for each user apart. While searching there is no key, since a place among
  // results says nothing about the list.
  const key = isSearching ? undefined : `tovra.im.contactsScroll.${me}`
  const memory = useScrollMemory(scroller, isInSight, key)
  useMiniAppPullDown(scroller)
  useSubscreenOpen(isInSight && text !== '')
  // With text in the box, going back empties it and takes the focus, and with it the keyboard,
  // away.
  useBackHandlerWhen(text !== '', () => {
    clear()
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    return true
  })
  const { areFriendsKnown, friends, incoming } = contacts
  /** What was searched for when the user came here; nothing once that has been looked at. */
  const oldText = useRef<string | undefined>('')
  // Runs once to some effect per visit, and not before the friends are known. Say the user left
  // with "li" in the box and a request is waiting: back with "li" still there, the box is cleared
  // and the list shown from its top; with "lin" typed meanwhile, the search stays. The ref starts
  // as an empty string and not undefined, so the first visit counts too.
  useEffect(() => {
    if (!isInSight) oldText.current = text
    else if (areFriendsKnown && oldText.current !== undefined) {
      // Whoever asks for friendship stands at the top, but a search that was just begun isn't taken away.
      if (incoming.length > 0 && text === oldText.current) {
        // Clearing comes with the scroll because the requests are drawn in the list and not among
        // the results.
        clear()
        memory.showTopForVisit()
      }
      // The visit is dealt with, so a request that arrives later neither clears the box nor moves
      // the list. Leaving the page sets it again.
      oldText.current = undefined
    }
  }, [isInSight, areFriendsKnown, incoming.length, memory, text])

  const { displayNameOf } = useContactNameResolver(ctl)
  const items = contactItems({ orgs, friends, displayNameOf, me, locale, friendsTitle: tr('好友') })
  // PeopleList gives rows exactly these heights. A change to the rows' styles has to be followed
  // in itemHeights, or texts are cut off and jumps miss. At scale 1 a head takes 40, a letter 32
  // and a row 60.
  const tops = itemTops(items, itemHeights(textScale()))
  const letters = lettersIn(items)
  const jump = (letter: string) => {
    const at = items.findIndex((item) => item.kind === 'letter' && item.letter === letter)
    // Either is null when its element isn't drawn, as the list isn't during a search; the jump
    // then does nothing.
    const [view, start] = [scroller.current, list.current]
    if (at < 0 || !view || !start) return
    // Where the list begins within the scrolled content, however far it is scrolled now. With the
    // list's top at -150, the view's at 50 and 300 scrolled, that is 100. A letter at 72 and a
    // padding of 12 then give 100 + 72 - 12 = 160, which puts the letter just below the padding.
    const before = start.getBoundingClientRect().top - view.getBoundingClientRect().top + view.scrollTop
    view.scrollTop = before + tops[at]! - Number.parseFloat(getComputedStyle(view).paddingTop)
  }
  // The bar needs letters to jump to and the list to jump in. The same flag sets the list's class,
  // so the two change together.
  const hasIndex = !isSearching && letters.size > 0
  return (
    <div className={own.body}>
      <HomePane scroller={scroller} onScroll={memory.onScroll}>
        <SearchField {...inputProps} placeholder={tr('搜索通讯录')} clearLabel={tr('清空搜索')} />
        {isSearching ? (
          <ContactsSearch query={query} onSheet={sheet.open} />
        ) : (
          <div className={hasIndex ? own.indexed : undefined}>
            <IncomingRequests />
            <PeopleList items={items} tops={tops} scroller={scroller} list={list} onSheet={sheet.open} />
            {friends.length === 0 && (
              <p className={own.none}>
                {nobodyText(contacts, areFriendsKnown, tr('还没有好友 —— 点右上角 + 添加'), tr)}
              </p>
            )}
            <AiList contacts={contacts} onSheet={sheet.open} />
            <OutgoingRequests />
            <Tally contacts={contacts} orgs={orgs} />
          </div>
        )}
      </HomePane>
      {hasIndex && (
        <div className={own.index}>
          <AlphabetIndexBar keys={alphabetIndexFor(locale).keys} present={letters} onJump={jump} />
        </div>
      )}
      <Opened over={sheet}>
        {(what, close) => <ContactSheets sheet={what} close={close} onSheet={sheet.open} />}
      </Opened>
    </div>
  )
}

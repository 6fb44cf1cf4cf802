import { useContext, useDeferredValue, useEffect, useRef, useState } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { useContactNameResolver, useContacts, useOrgDirectory } from '#people/contacts/useContacts.ts'
import { alphabetIndexFor } from '#shared/names/alphabetIndex.ts'
import { isSearchableQuery } from '#shared/names/query.ts'
import { AlphabetIndexBar } from '#ui/alphabet/AlphabetIndexBar.tsx'
import { useMiniAppPullDown } from '#ui/floor/useMiniAppPullDown.ts'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { PaneActiveContext, useBackHandlerWhen, useSubscreenOpen } from '#ui/layers/back.ts'
import { useScrollMemory } from '#ui/scroll/useScrollMemory.ts'
import { useIm } from '../../Im.ts'
import { HomePane } from '../HomePane.tsx'
import { type ContactSheet, ContactSheets } from './ContactSheets.tsx'
import { AiList, PeopleList, Tally } from './ContactsList.tsx'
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
  const [text, setText] = useState('')
  const [sheet, setSheet] = useState<ContactSheet>()
  // What is typed shows first, what it finds a moment later.
  const query = useDeferredValue(text)
  const isSearching = isSearchableQuery(query)
  const scroller = useRef<HTMLDivElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const isInSight = useContext(PaneActiveContext)
  const key = isSearching ? undefined : `tovra.im.contactsScroll.${me}`
  const memory = useScrollMemory(scroller, isInSight, key)
  useMiniAppPullDown(scroller)
  useSubscreenOpen(isInSight && text !== '')
  useBackHandlerWhen(text !== '', () => {
    setText('')
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    return true
  })
  const { areFriendsKnown, friends, incoming } = contacts
  /** What was searched for when the user came here; nothing once that has been looked at. */
  const oldText = useRef<string | undefined>('')
  useEffect(() => {
    if (!isInSight) oldText.current = text
    else if (areFriendsKnown && oldText.current !== undefined) {
      // Whoever asks for friendship stands at the top, but a search that was just begun isn't taken away.
      if (incoming.length > 0 && text === oldText.current) {
        setText('')
        memory.showTopForVisit()
      }
      oldText.current = undefined
    }
  }, [isInSight, areFriendsKnown, incoming.length, memory, text])

  const { displayNameOf } = useContactNameResolver(ctl)
  const items = contactItems({ orgs, friends, displayNameOf, me, locale, friendsTitle: tr('好友') })
  const tops = itemTops(items, itemHeights(textScale()))
  const letters = lettersIn(items)
  const jump = (letter: string) => {
    const at = items.findIndex((item) => item.kind === 'letter' && item.letter === letter)
    const [view, start] = [scroller.current, list.current]
    if (at < 0 || !view || !start) return
    const before = start.getBoundingClientRect().top - view.getBoundingClientRect().top + view.scrollTop
    view.scrollTop = before + tops[at]! - Number.parseFloat(getComputedStyle(view).paddingTop)
  }
  const hasIndex = !isSearching && letters.size > 0
  return (
    <div className={own.body}>
      <HomePane scroller={scroller} onScroll={memory.onScroll}>
        <SearchField
          value={text}
          onChange={setText}
          placeholder={tr('搜索通讯录')}
          clearLabel={tr('清空搜索')}
        />
        {isSearching ? (
          <ContactsSearch query={query} onSheet={setSheet} />
        ) : (
          <div className={hasIndex ? own.indexed : undefined}>
            <IncomingRequests />
            <PeopleList items={items} tops={tops} scroller={scroller} list={list} onSheet={setSheet} />
            {friends.length === 0 && <p className={own.none}>{tr('还没有好友 —— 点右上角 + 添加')}</p>}
            <AiList bots={contacts.bots} onSheet={setSheet} />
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
      {sheet && <ContactSheets sheet={sheet} onSheet={setSheet} />}
    </div>
  )
}

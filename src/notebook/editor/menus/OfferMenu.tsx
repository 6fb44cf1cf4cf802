import { useEffect, useLayoutEffect, useRef } from 'react'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { announce } from '#ui/announce.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { currentView } from '#ui/kit/Menu.tsx'
import type { NoteEditing } from '../NoteEditing.ts'
import type { Menu } from './menuAt.ts'
import styles from './OfferMenu.module.css'

/** Room for three rows under a heading. */
const leastHeight = 166
const gap = 8

/** Where the text comes into sight below the bars of its page. */
function topOfPage(inside: Element) {
  let scroller: Element | null = inside
  while (scroller && !/auto|scroll/.test(getComputedStyle(scroller).overflowY))
    scroller = scroller.parentElement
  return Math.max(currentView().top, scroller?.getBoundingClientRect().top ?? 0)
}

interface Props {
  menu: Menu
  editing: NoteEditing
  /** What lies over the end of the page. */
  bar: Element | null
}

/** What "/" and "[[" offer, below the line that is written on or, where there is no room, above it. */
export function OfferMenu({ menu, editing, bar }: Props) {
  const box = useRef<HTMLDivElement>(null)
  const { from, offers, chosen, title } = menu

  useLayoutEffect(() => {
    const place = () => {
      const caret = editing.caretBox(from)
      const { style, offsetParent } = box.current!
      if (!caret || !offsetParent) return
      const around = offsetParent.getBoundingClientRect()
      const view = currentView()
      const end = bar?.getBoundingClientRect().top ?? view.top + view.height
      const below = end - caret.bottom - 2 * gap
      const above = caret.top - topOfPage(offsetParent) - 2 * gap
      const isBelow = below >= leastHeight || below >= above
      style.maxHeight = `${Math.max(leastHeight, isBelow ? below : above)}px`
      style.top = isBelow ? `${caret.bottom - around.top + gap}px` : ''
      style.bottom = isBelow ? '' : `${around.bottom - caret.top + gap}px`
      style.setProperty('--caret', `${caret.left - around.left}px`)
    }
    place()
    const moved = new AbortController()
    window.addEventListener('resize', place, { signal: moved.signal })
    window.visualViewport?.addEventListener('resize', place, { signal: moved.signal })
    return () => moved.abort()
  }, [editing, from, bar])

  useLayoutEffect(() => {
    box.current!.children[chosen + 1]?.scrollIntoView({ block: 'nearest' })
  }, [chosen])

  // The focus stays in the text, where nobody would hear what Enter is about to put there.
  const told = `${title} · ${offers[chosen]!.label}`
  useEffect(() => announce(told), [told])

  return (
    // A press keeps the focus where somebody writes; the choice is made when the finger leaves, so that rows scroll.
    <div
      ref={box}
      role="listbox"
      aria-label={title}
      className={styles.menu}
      onMouseDown={preventButtonFocusSteal}
    >
      <p className={styles.title}>{title}</p>
      {offers.map((offer, index) => (
        <button
          key={offer.id}
          type="button"
          role="option"
          tabIndex={-1}
          aria-selected={index === chosen}
          className={styles.offer}
          onClick={() => editing.choose(offer)}
        >
          <Icon name={offer.icon} size={18} full />
          <span className={styles.label}>{offer.label}</span>
          {offer.hint && <small className={styles.hint}>{offer.hint}</small>}
        </button>
      ))}
    </div>
  )
}

/*
 * Shows a list of pictures as a pile with a position, a note on sending or failing, and a chip
 * that unfolds it. Pointer events on the pile go to a Deck, which keeps the top, leaving and
 * entering cards; useStore reads that state back, and slotOf turns it into a slot for each card
 * drawn. A press must reach the deck before the moves and the release that belong to it. The long
 * press runs beside this, started with the same pointer and cancelled from within the deck's move.
 */
import { type MouseEvent, type PointerEvent, useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { counted } from '#shared/text/translate.ts'
import { Chip } from '#ui/kit/Chip.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useSeenOnce } from '#ui/scroll/useSeenOnce.ts'
import { useStore } from '#ui/useStore.ts'
import type { PictureLoader } from '../cards/PictureLoader.ts'
import { Deck } from './Deck.ts'
import { DeckCard } from './DeckCard.tsx'
import styles from './ImageStack.module.css'
import { wrapIndex } from './poses.ts'

interface StackPicture {
  /** A small version is enough. */
  picture: PictureLoader
  name: string
}

interface Props {
  items: readonly StackPicture[]
  /** For whoever wants to know which picture shows. */
  deck?: Deck
  /** Whether they are the user's own: their deck fans to the other side. */
  mine?: boolean
  sendingCount?: number
  failedCount?: number
  onOpen: (index: number) => void
  onExpand: () => void
  /** The long press on a picture; leafing ends it. The mouse asks for its menu instead. */
  press?: {
    start: (index: number, event: PointerEvent<HTMLElement>) => void
    cancel: () => void
    menu?: (index: number, event: MouseEvent<HTMLElement>) => void
  }
}

/**
 * Ordered by distance behind the top card; whatever lies deeper has no entry here.
 */
const slots = ['top', 'b1', 'b2']

/** Several pictures as a small pile that a finger leafs through. */
export function ImageStack(props: Props) {
  const {
    deck: given,
    items,
    mine = false,
    sendingCount = 0,
    failedCount = 0,
    onOpen,
    onExpand,
    press,
  } = props
  const tr = useTr()
  const place = useRef<HTMLDivElement>(null)
  // Chosen at the first render only: another deck passed in later is not taken up.
  const [deck] = useState(() => given ?? new Deck(systemClock))
  const view = useStore(deck)
  const seen = useSeenOnce(place)
  const count = items.length
  // Brings the deck's top into 0 to count - 1, so that it can index items; it is 0 for an empty
  // list.
  const top = wrapIndex(view.top, count)
  // Closes the deck at unmount, one that was passed in as well.
  useEffect(() => () => deck.close(), [deck])

  const slotOf = (index: number) => {
    // Leaving and entering come before the depth, since a card on the move also has a place in the
    // pile.
    if (index === view.leaving) return 'leaving'
    if (index === view.entering) return 'entering'
    // With 5 pictures and top 3, index 4 is b1 and index 0 is b2, because -3 wraps to 2; index 2
    // wraps to 4 and is hid.
    return slots[wrapIndex(index - top, count)] ?? 'hid'
  }
  const pressed = (event: PointerEvent<HTMLElement>) => {
    event.stopPropagation()
    deck.press(event, count, mine)
    press?.start(top, event)
  }
  const moved = (event: PointerEvent) => {
    // Once the deck takes the movement as its own, capture keeps the later moves and the release
    // coming here even when the finger leaves the pile.
    if (deck.move(event, () => press?.cancel())) event.currentTarget.setPointerCapture(event.pointerId)
  }

  return (
    <div className={styles.stack} data-mine={mine || undefined}>
      {/* biome-ignore lint/a11y/useSemanticElements: a pile of pictures is no form */}
      <div
        ref={place}
        role="group"
        aria-label={counted(count, tr('张图片'))}
        className={styles.deck}
        onPointerDown={pressed}
        onPointerMove={moved}
        onPointerUp={(event) => deck.release(event)}
        onPointerCancel={(event) => deck.cancel(event)}
        onContextMenu={(event) => {
          // The browser's menu is kept away even if there is no menu to ask for; in that case the
          // event still travels on to the ancestors.
          event.preventDefault()
          if (!press?.menu) return
          event.stopPropagation()
          press.menu(top, event)
        }}
      >
        {deck.shown(view, count).map((index) => (
          <DeckCard
            key={items[index]!.picture.key}
            {...items[index]!}
            attach={deck.card(index)}
            slot={slotOf(index)}
            seen={seen}
            onOpen={() => {
              // A drag can end in a click too, so the deck is asked whether this one counts. What
              // opens is the top picture, whichever card was hit.
              if (deck.opens) onOpen(top)
            }}
          />
        ))}
        <b className={styles.position}>
          {top + 1}/{count}
        </b>
        {failedCount > 0 ? (
          <b className={styles.failed}>
            {failedCount} {tr('张发送失败')}
          </b>
        ) : (
          sendingCount > 0 && (
            <b className={styles.sending}>
              <Spinner size={12} /> {tr('上传中')} {count - sendingCount}/{count}
            </b>
          )
        )}
      </div>
      <Chip
        title={items[top]?.name}
        onClick={(event) => {
          event.stopPropagation()
          onExpand()
        }}
      >
        {tr('展开')} {count}
      </Chip>
    </div>
  )
}

/*
 * Shows a list of actions in a portal on the body, placed beside a pressed element or a point in
 * the window. `Menu` has no open state of its own: choosing an item, going back, tapping beside it
 * or its pane going out of sight leads to `close`, and the owner must then unmount it.
 * `MenuButton` is such an owner; it keeps the pressed element as state, which serves both as the
 * anchor and as the sign that the menu is open.
 */
import {
  type ComponentProps,
  Fragment,
  type KeyboardEvent,
  type ReactNode,
  useContext,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { Icon } from '../icons/Icon.tsx'
import type { IconName } from '../icons/iconPaths.ts'
import { PaneActiveContext, useBackHandler } from '../layers/back.ts'
import { layerAt } from '../layers/layer.ts'
import { useTapBeside } from '../layers/tapBeside.ts'
import { useDialog } from '../layers/useDialog.ts'
import { readSafeAreaInsets } from '../theme/safeArea.ts'
import { Badge } from './Badge.tsx'
import { IconButton } from './IconButton.tsx'
import styles from './Menu.module.css'
import { placeMenu, type View } from './placeMenu.ts'

/** Labels come translated. */
export interface MenuItem {
  /**
   * Also the React key of the item, so it must be unique within one menu.
   */
  label: string
  /** A few words below the label, such as why it is disabled. */
  note?: string
  /** What only the icon tells of it. */
  about?: string
  icon?: IconName
  count?: number
  danger?: boolean
  disabled?: boolean
  /** The menu stays until the action itself closes it, since its outcome shows here. */
  stays?: boolean
  /** Stands below the item. */
  below?: ReactNode
  onSelect: () => void
}

/** In the window. */
export interface Point {
  x: number
  y: number
}

interface MenuProps {
  /** Names the menu for assistive technology. */
  label: string
  items: readonly MenuItem[]
  /** What was pressed, or the place where the mouse was; the menu opens beside it. */
  anchor: Element | Point
  close: () => void
}

/** A few actions beside the thing they concern. Mounted it is open. */
export function Menu({ label, items, anchor, close }: MenuProps) {
  const menu = useRef<HTMLDivElement>(null)
  const first = useRef<HTMLButtonElement>(null)
  useBackHandler(() => {
    close()
    return true
  })
  const shown = useContext(PaneActiveContext)
  // Lets the effect below call the latest `close` without depending on it, so a new function on
  // each render doesn't run the effect again.
  const leave = useEffectEvent(close)
  useEffect(() => {
    if (!shown) leave()
  }, [shown])
  // A layout effect runs before the browser paints, so the menu isn't seen at an unplaced
  // position. The anchor is compared by identity: a point built anew on each render places the
  // menu each time.
  useLayoutEffect(() => {
    const box = menu.current!
    const isPoint = !(anchor instanceof Element)
    const pressed = isPoint ? document.elementFromPoint(anchor.x, anchor.y) : anchor
    // In the portal the menu no longer belongs to the layer of what was pressed, so its wrapper
    // takes that layer's number, but at least 20.
    box.parentElement!.style.zIndex = String(Math.max(20, layerAt(pressed)))
    const place = () => {
      const { left, top } = placeMenu(
        isPoint ? belowRightOf(anchor, box.offsetWidth) : anchor.getBoundingClientRect(),
        { width: box.offsetWidth, height: box.offsetHeight },
        currentView(),
      )
      box.style.left = `${left}px`
      box.style.top = `${top}px`
    }
    place()
    // One abort removes all three listeners. The visual viewport is watched as well because
    // zooming by pinch moves or resizes the visible part without a resize of the window.
    const moved = new AbortController()
    const { signal } = moved
    window.addEventListener('resize', place, { signal })
    window.visualViewport?.addEventListener('resize', place, { signal })
    window.visualViewport?.addEventListener('scroll', place, { signal })
    return () => moved.abort()
  }, [anchor, items.length])
  useDialog(menu, close, { kind: 'menu', first })
  const tapBeside = useTapBeside(close)
  // This is -1 when all items are disabled; then no button gets the `first` ref and it stays null.
  const firstFree = items.findIndex(({ disabled }) => !disabled)

  const move = (event: KeyboardEvent<HTMLDivElement>) => {
    const entries = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="menuitem"]:not(:disabled)')]
    const at = entries.indexOf(document.activeElement as HTMLElement)
    // With three entries, ArrowDown on the last gives 3, and 3 % 3 is 0, the first. ArrowUp on the
    // first gives -1, which `at` reads as the last, just as it does for End. Other keys give
    // undefined and keep their usual effect.
    const next = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: -1 }[event.key]
    if (next === undefined) return
    event.preventDefault()
    // Without entries the remainder is NaN, `at` returns undefined and the focus stays where it
    // is.
    entries.at(next % entries.length)?.focus()
  }

  return createPortal(
    <div className={styles.around} {...tapBeside}>
      <div ref={menu} role="menu" aria-label={label} tabIndex={-1} className={styles.menu} onKeyDown={move}>
        {items.map((item, index) => (
          <Fragment key={item.label}>
            <button
              ref={index === firstFree ? first : undefined}
              type="button"
              role="menuitem"
              aria-description={item.about}
              className={styles.item}
              data-danger={item.danger || undefined}
              disabled={item.disabled}
              onClick={() => {
                // Closing comes before the action, so where both set the same state, the value
                // from `onSelect` wins.
                if (!item.stays) close()
                item.onSelect()
              }}
            >
              {item.icon && <Icon name={item.icon} size={18} full />}
              <span className={styles.label}>
                <span>{item.label}</span>
                {item.note && <small className={styles.note}>{item.note}</small>}
              </span>
              <Badge count={item.count ?? 0} />
            </button>
            {item.below}
          </Fragment>
        ))}
      </div>
    </div>,
    document.body,
  )
}

/**
 * Gives a point the shape of an element's rectangle, as wide as the menu. For x 100 and width 200
 * the edges are 100 and 300, so a menu aligned to either edge starts at 100.
 */
const belowRightOf = ({ x, y }: Point, width: number) => ({ left: x, right: x + width, top: y, bottom: y })

/** What the user sees of the page now. */
export function currentView(): View {
  // Where there is no `visualViewport`, the defaults describe the whole window without an offset.
  const { offsetLeft = 0, offsetTop = 0, width = innerWidth, height = innerHeight } = visualViewport ?? {}
  return { left: offsetLeft, top: offsetTop, width, height, insets: readSafeAreaInsets() }
}

type MenuButtonProps = Pick<
  ComponentProps<typeof IconButton>,
  'icon' | 'label' | 'tone' | 'count' | 'disabled'
> & {
  items: readonly MenuItem[]
}

/** An icon button that opens a menu. */
export function MenuButton({ items, ...button }: MenuButtonProps) {
  const [anchor, setAnchor] = useState<Element>()
  return (
    <>
      <IconButton
        {...button}
        aria-haspopup="menu"
        aria-expanded={anchor !== undefined}
        onClick={(event) => setAnchor(event.currentTarget)}
      />
      {anchor && (
        <Menu label={button.label} items={items} anchor={anchor} close={() => setAnchor(undefined)} />
      )}
    </>
  )
}

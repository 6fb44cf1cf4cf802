import {
  type CSSProperties,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { isEditableElement } from '#ui/editable.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { useTapBeside } from '#ui/layers/tapBeside.ts'
import { useDialog } from '#ui/layers/useDialog.ts'
import styles from './PlusTray.module.css'

/** Labels come translated. */
export interface PlusTrayItem {
  key: string
  icon?: IconName
  /** In place of an icon: one or two letters. */
  sign?: string
  label: string
  /** A second line. */
  sub?: string
  on?: boolean
  /** Looks as if it were off, but takes a tap that asks why. */
  dim?: boolean
  disabled?: boolean
  onClick: () => void
}

interface Props {
  open: boolean
  onClose: () => void
  items: readonly PlusTrayItem[]
  /** Names the tray for assistive technology. */
  label: string
  /** Stands above the tiles. */
  above?: ReactNode
}

const closingMs = 160

/** What a message can carry besides its text: it stands in the composer's card, above everything else. */
export function PlusTray(props: Props) {
  const isSeen = useLinger(props.open, closingMs)
  return isSeen && <Tray {...props} />
}

/** Stays true for a while after `open` has turned false. */
function useLinger(open: boolean, ms: number) {
  const [lingers, setLingers] = useState(open)
  if (open && !lingers) setLingers(true)
  useEffect(() => {
    if (open) return
    const timer = setTimeout(() => setLingers(false), ms)
    return () => clearTimeout(timer)
  }, [open, ms])
  return open || lingers
}

const columns = 4
const steps: Readonly<Record<string, number>> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -columns,
  ArrowDown: columns,
}

function moveFocus(event: KeyboardEvent<HTMLElement>) {
  const step = steps[event.key]
  if (!step) return
  event.preventDefault()
  const tiles = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="menuitem"]')]
  const at = tiles.indexOf(document.activeElement as HTMLElement)
  tiles[at < 0 ? 0 : at + step]?.focus()
}

function Tray({ open, onClose, items, label, above }: Props) {
  const tray = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    // The tray takes the place of the on-screen keyboard.
    const { activeElement } = document
    if (isEditableElement(activeElement)) activeElement.blur()
  }, [])
  useDialog(tray, onClose, { kind: 'menu', leavesBack: !open })
  const tapBeside = useTapBeside(onClose)
  return (
    <>
      {open && <div className={styles.beside} {...tapBeside} />}
      <div
        ref={tray}
        role="menu"
        aria-label={label}
        tabIndex={-1}
        className={styles.tray}
        data-closing={!open || undefined}
        inert={!open}
        onKeyDown={moveFocus}
      >
        {above}
        {items.map((item, index) => (
          <Tile key={item.key} item={item} index={index} onClose={onClose} />
        ))}
      </div>
    </>
  )
}

function Tile({ item, index, onClose }: { item: PlusTrayItem; index: number; onClose: () => void }) {
  const { icon, sign, label, sub, on, dim, disabled } = item
  return (
    <button
      type="button"
      role="menuitem"
      className={styles.tile}
      style={{ '--place': index } as CSSProperties}
      data-on={on || undefined}
      aria-disabled={dim || disabled || undefined}
      disabled={disabled}
      onClick={() => {
        onClose()
        item.onClick()
      }}
    >
      <span className={styles.icon} aria-hidden="true">
        {icon ? <Icon name={icon} size={24} full /> : sign}
      </span>
      {label}
      {sub && <span className={styles.sub}>{sub}</span>}
    </button>
  )
}

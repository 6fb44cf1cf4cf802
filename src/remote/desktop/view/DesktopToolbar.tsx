/*
 * Draws the upright strip of tools where the layout places it and turns taps into calls on the
 * open desktop. Sliding along the strip is a second way to pick a display: pointer events feed one
 * ToolbarSwipe, and on release its step is looked up among the displays and the neighbour goes to
 * chooseDisplay. What the buttons show comes from the desktop's store, while the course of a slide
 * is kept outside of drawing.
 */
import { type PointerEvent, useRef, useState } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { useStore } from '#ui/useStore.ts'
import { useRemoteTr } from '../../remoteTr.ts'
import { type Point, sceneDelta } from '../layout/scene.ts'
import type { ViewLayout } from '../layout/viewLayout.ts'
import styles from './DesktopToolbar.module.css'
import { keepFocus } from './keepFocus.ts'
import { canInput, type OpenDesktop } from './OpenDesktop.ts'
import { displayBeside, ToolbarSwipe } from './ToolbarSwipe.ts'

interface Props {
  desktop: OpenDesktop
  place: ViewLayout['toolbar']
}

export function DesktopToolbar({ desktop, place }: Props) {
  const tr = useRemoteTr()
  const { snapshot, mode, keyboardOpen, sheet } = useStore(desktop)
  const { displays, displayId, switchingDisplayId, displayError } = snapshot
  const swipe = useDisplaySwipe(desktop)
  // Serves twice: as the visible caption and as the description, since the label given to that
  // button replaces its caption as the accessible name.
  const modeName = tr(mode === 'mouse' ? '鼠标' : '触控')
  // A switch under way blocks another choice, unless it has reported an error: then the list opens
  // again although switchingDisplayId is still set.
  const canChoose =
    snapshot.phase === 'connected' &&
    displays.length > 0 &&
    (switchingDisplayId === undefined || displayError !== undefined)

  return (
    <div
      role="toolbar"
      aria-label={tr('远程控制工具栏')}
      aria-orientation="vertical"
      className={styles.toolbar}
      data-compact={place.compact || undefined}
      style={{ top: place.top, right: place.right, width: place.width, height: place.height }}
      {...swipe}
    >
      <Tool
        icon="mouse"
        caption={modeName}
        label={tr('切换控制模式')}
        aria-description={modeName}
        pressed={mode === 'mouse'}
        onClick={() => desktop.setMode(mode === 'mouse' ? 'touch' : 'mouse')}
      />
      <Tool icon="keyboard" caption={tr('键盘')} pressed={keyboardOpen} onClick={desktop.toggleKeyboard} />
      <Tool
        icon="monitor"
        caption={tr('屏幕')}
        label={tr('选择显示器')}
        title={displays.find(({ id }) => id === displayId)?.name || tr('电脑屏幕')}
        disabled={!canChoose}
        onClick={() => desktop.openSheet('displays')}
      />
      <Tool
        icon="settings"
        caption={tr('操作')}
        pressed={sheet === 'controls'}
        onClick={() => desktop.openSheet('controls')}
      />
    </div>
  )
}

interface ToolProps {
  icon: IconName
  caption: string
  label?: string
  'aria-description'?: string
  title?: string
  pressed?: boolean
  disabled?: boolean
  onClick: () => void
}

/**
 * Without a label the caption names the button. Leaving pressed out makes it a plain button, while
 * false still marks it as a toggle that is off.
 */
const Tool = ({ icon, caption, label, pressed, ...rest }: ToolProps) => (
  <button type="button" aria-label={label} aria-pressed={pressed} {...rest}>
    <Icon name={icon} size={18} full />
    {caption}
  </button>
)

/** Props of an element on which sliding up or down shows another display. */
function useDisplaySwipe(desktop: OpenDesktop) {
  // Made once and kept, because a new snapshot can redraw the toolbar in the middle of a slide.
  const [swipe] = useState(() => new ToolbarSwipe())
  const start = useRef<Point>({ x: 0, y: 0 })
  // The way from the starting point is measured in the window, then converted by the current
  // rotation, so it has to be called after onPointerDown has set start.
  const way = ({ clientX, clientY }: PointerEvent) =>
    sceneDelta({ x: clientX - start.current.x, y: clientY - start.current.y }, desktop.rotation())
  const cancel = (event: PointerEvent) => swipe.cancel(event.pointerId)
  return {
    onPointerDown: (event: PointerEvent) => {
      if (event.button !== 0) return
      start.current = { x: event.clientX, y: event.clientY }
      swipe.start(event.pointerId, desktop.snapshot().snapshot.displayId)
    },
    onMouseDown: keepFocus,
    onPointerMove: (event: PointerEvent) => {
      // Held from its start, it would take every click from the buttons.
      if (swipe.move(event.pointerId, way(event))) event.currentTarget.setPointerCapture(event.pointerId)
    },
    onPointerUp: (event: PointerEvent) => {
      const { snapshot } = desktop.snapshot()
      // Without a step no neighbour is looked up. A slide that ends while the connection is down
      // or a switch is running changes nothing.
      const step = swipe.end(event.pointerId, way(event), snapshot.displayId)
      const next = step && displayBeside(snapshot.displays, snapshot.displayId, step)
      if (next && canInput(snapshot)) void desktop.chooseDisplay(next.id)
    },
    onPointerCancel: cancel,
    onLostPointerCapture: (event: PointerEvent) => {
      // A finger is held by the button under it before the toolbar takes it over.
      if (event.target === event.currentTarget) cancel(event)
    },
    onClickCapture: (event: React.MouseEvent) => {
      // Stopped while capturing, the click never reaches the button's own handler. Clicks from the
      // keyboard have a detail of 0 and pass in any case.
      if (event.detail > 0 && !swipe.takesClick) event.stopPropagation()
    },
  }
}

/*
 * Draws the pet in a layer over the page and turns pointer events into dragging, tapping and a
 * long press. The stored position is turned into a point within the current bounds, and a drag
 * overrides it until the drop writes a new one to the store. TapOrDrag and LongPress both follow
 * the same pointer, and their outcome decides between moving, onTap and onSettings. If the picture
 * can't be loaded, a box with two buttons takes the pet's place.
 */
import { type PointerEvent, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { LongPress } from '#ui/gestures/LongPress.ts'
import { TapOrDrag } from '#ui/gestures/TapOrDrag.ts'
import { useTouchesKept } from '#ui/gestures/useTouchesKept.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { tellNews } from '#ui/tellNews.ts'
import { useStore } from '#ui/useStore.ts'
import type { PetStore } from '../PetStore.ts'
import { type PetAnimation, petAspect, petWidth } from '../pets.ts'
import styles from './FloatingPet.module.css'
import { PetSprite } from './PetSprite.tsx'
import { clampPetPoint, type Point, pointToPosition, positionToPoint } from './petBounds.ts'
import { useInTheWay } from './useInTheWay.ts'
import { usePetAtlasUrl } from './usePetAtlasUrl.ts'
import { usePetBounds } from './usePetBounds.ts'
import { usePetVisible } from './usePetVisible.ts'

/** What stands beside the pet. */
interface PetIndicators {
  /** How many assistants are at work. */
  count: number
  /** A message has just come. */
  bubble: boolean
}

interface Props {
  ctl: MultiNodeController
  store: PetStore
  indicators: PetIndicators
  /**
   * Called by a long press, by the context menu and from the box that is shown when loading
   * failed.
   */
  onSettings: () => void
  /**
   * Without it a tap still plays an animation, and the button's label says so.
   */
  onTap?: () => void
}

const failedBox = { width: 172, height: 98 }
/** Closer to the upper edge the bubble hangs below the pet. */
const bubbleRoom = 48

const pointOf = ({ clientX: x, clientY: y }: { clientX: number; clientY: number }): Point => ({ x, y })

/** The pet over all pages: dragged it stays where it is dropped, a tap opens what it watches over. */
export function FloatingPet({ ctl, store, indicators, onSettings, onTap }: Props) {
  const tr = useTr()
  // Raised by the retry button; the new number makes the hook try the picture again.
  const [attempt, setAttempt] = useState(0)
  // Made once per mounted pet, since a new object on each render would lose a gesture halfway.
  const [gesture] = useState(() => new TapOrDrag())
  const [press] = useState(() => new LongPress())
  const { drag, taps } = useStore(gesture)
  const { position, positionSpace, size } = useStore(store, ({ preferences }) => preferences)
  const image = usePetAtlasUrl(store, ctl, attempt)
  const isLookedAt = usePetVisible()
  const width = petWidth(size)
  // The failed box has its own size, and the bounds have to be worked out for whatever is really
  // shown.
  const box = image?.failed ? failedBox : { width, height: width * petAspect }
  const bounds = usePetBounds(box.width, box.height)
  const rest = positionToPoint(positionSpace === 'viewport' ? bounds.drag : bounds.content, position)
  // Clamped in both cases: a drag can lead outside, and a stored place may lie outside once the
  // window has shrunk.
  const point = clampPetPoint(bounds.drag, drag?.to ?? rest)
  const isInTheWay = useInTheWay({ ...point, ...box })
  // While it is dragged the pet stays visible even over something that it would otherwise make way
  // for; hiding it would take it from under the finger.
  const isVisible = isLookedAt && (drag !== undefined || !isInTheWay)
  const target = useRef<HTMLButtonElement>(null)
  useTouchesKept(target)

  const drop = (to: Point | undefined) => {
    // Saved against the drag bounds and marked 'viewport', so that the next render reads it back
    // against the same bounds.
    if (to) store.configure({ position: pointToPosition(bounds.drag, to), positionSpace: 'viewport' })
  }
  const begin = (event: PointerEvent<HTMLButtonElement>) => {
    // Other buttons and further fingers don't start a gesture.
    if (event.button !== 0 || !event.isPrimary) return
    event.stopPropagation()
    // With the pointer captured, moves and the release reach the button even when the pointer has
    // left it.
    event.currentTarget.setPointerCapture(event.pointerId)
    gesture.begin(event.pointerId, pointOf(event), point)
    press.begin(event, onSettings)
  }
  // Ends a broken gesture where the pet was last drawn. The browser also reports lost capture
  // after an ordinary release, so this runs after onPointerUp as well, when the gesture has
  // already ended.
  const cancel = (event: PointerEvent) => {
    press.cancel()
    const to = gesture.end(event.pointerId, true)
    drop(to && point)
  }
  // Dragging comes before tapping. Taps alternate: the first waves, the second jumps, the third
  // waves again. The count is also part of the sprite's key, so each tap mounts a new sprite and
  // its animation starts from the beginning.
  const animation: PetAnimation = drag
    ? drag.direction === 'left'
      ? 'runLeft'
      : 'runRight'
    : taps === 0
      ? 'idle'
      : taps % 2
        ? 'waving'
        : 'jumping'

  // Placed in the body, so that no container of the page clips or shifts it. When hidden it stays
  // mounted and keeps its gesture state. At y 47 the bubble hangs below, at 48 it no longer does.
  return createPortal(
    <div className={styles.layer} hidden={!isVisible}>
      <div
        className={styles.place}
        data-side={point.x > window.innerWidth / 2 ? 'right' : 'left'}
        data-below={point.y < bubbleRoom || undefined}
        style={{ ...box, transform: `translate(${point.x}px, ${point.y}px)` }}
      >
        {image?.failed ? (
          <div className={styles.failed} role="status">
            {tr('桌宠加载失败')}
            <div className={styles.ways}>
              <Button size="pill" onClick={() => setAttempt(attempt + 1)}>
                {tr('重试')}
              </Button>
              <Button size="pill" onClick={onSettings}>
                {tr('选择桌宠')}
              </Button>
            </div>
          </div>
        ) : (
          <button
            ref={target}
            type="button"
            className={styles.target}
            aria-label={tr(onTap ? '桌宠，点开查看任务和消息，拖动可移动' : '桌宠，拖动可移动，点一下互动')}
            onPointerDown={begin}
            onPointerMove={(event) => {
              press.move(event)
              gesture.move(event.pointerId, pointOf(event))
            }}
            onPointerUp={(event) => {
              press.end(event)
              drop(gesture.end(event.pointerId))
            }}
            onPointerCancel={cancel}
            onLostPointerCapture={cancel}
            onClick={(event) => {
              // A click from the keyboard has detail 0, which lets the gesture tell it from one
              // that follows a pointer.
              if (gesture.click(event.detail === 0)) onTap?.()
            }}
            onContextMenu={(event) => {
              // Keeps the browser's own menu away. The right button gets to the settings here, as
              // begin ignores it.
              event.preventDefault()
              onSettings()
            }}
          >
            {image ? (
              <PetSprite
                key={`${animation} ${taps}`}
                url={image.url}
                width={width}
                animation={animation}
                active={isVisible}
                once={!drag && taps > 0}
              />
            ) : (
              <span role="img" aria-label={tr('正在加载桌宠…')} className={styles.waiting}>
                <Icon name="smile" size={28} full />
              </span>
            )}
          </button>
        )}
        {indicators.count > 0 && <span className={styles.count}>×{indicators.count}</span>}
        {indicators.bubble && (
          <span ref={tellNews} role="status" className={styles.bubble}>
            {tr('你有新消息啦')}
          </span>
        )}
      </div>
    </div>,
    document.body,
  )
}

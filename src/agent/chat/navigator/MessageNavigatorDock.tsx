/*
 * Turns a finger's way along the rail into a chosen turn. Pointer events become a tick number
 * here, RailDrag keeps the state of the touch and decides when earlier turns are loaded, and its
 * snapshot comes back through `useStore` to draw the ticks and the preview. Ticks are thinned to
 * the rail's height, so a tick number counts only within the `ticks` of the same render. The
 * effects tell RailDrag of new turns and end its timers when the rail goes.
 */
import {
  type PointerEvent,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { useTr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { selectionHaptic } from '#platform/plugins/haptics.ts'
import { capturePointer } from '#ui/gestures/capturePointer.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import styles from './MessageNavigatorDock.module.css'
import { RailDrag } from './RailDrag.ts'
import { TurnPreview } from './TurnPreview.tsx'
import { navigatorTickAt, thinNavigatorTicks, tickIndexAtOrBefore } from './ticks.ts'
import { archiveIndexOf, type NavigatorTurn } from './turns.ts'
import { useActiveTurn } from './useActiveTurn.ts'

/**
 * The finger counts as above the rail only from this far over its edge, so a slight slip at the
 * top changes nothing.
 */
const aboveRailPx = 4
/** So far from the finger ticks still grow. */
const mostDistance = 3

interface Props {
  /** The button that closes it. */
  toggle: RefObject<HTMLButtonElement | null>
  /** In their order. */
  turns: readonly NavigatorTurn[]
  scroller: RefObject<HTMLElement | null>
  /** Changes with what the list draws. */
  revisionKey: string
  hasEarlier: boolean
  loadingEarlier: boolean
  onLoadEarlier: () => void
  onJump: (value: number) => void
  onClose: () => void
}

/** One tick for each of the user's turns: a finger that runs along them shows what was said, and goes there. */
export function MessageNavigatorDock(props: Props) {
  const { toggle, turns, scroller, revisionKey, hasEarlier, loadingEarlier, onLoadEarlier, onJump, onClose } =
    props
  const tr = useTr()
  const rail = useRef<HTMLFieldSetElement>(null)
  const height = useHeight(rail)
  // The drag is made once and outlives many renders; through this it still calls the newest
  // `onLoadEarlier`.
  const loadEarlier = useEffectEvent(onLoadEarlier)
  const [drag] = useState(
    () =>
      new RailDrag({
        clock: systemClock,
        haptic: (phase) => void selectionHaptic(phase),
        loadEarlier: () => loadEarlier(),
      }),
  )
  const { tick, edge, held } = useStore(drag)
  // During a touch the held turns are drawn instead of the present ones. Otherwise turns that come
  // in at the front would shift each tick under a resting finger.
  const ticks = thinNavigatorTicks(held ?? turns.map(({ i }) => i), height)
  const here = tickIndexAtOrBefore(ticks, useActiveTurn(scroller, true, revisionKey))
  useEffect(
    () => drag.update({ turns: turns.map(({ i }) => i), hasEarlier, loading: loadingEarlier }),
    [drag, turns, hasEarlier, loadingEarlier],
  )
  // Without this a hold that was begun could still load turns after the rail has gone.
  useEffect(() => drag.cancel, [drag])

  // The height is measured anew, as the finger's place is relative to the window. Halfway down a
  // rail with 4 ticks the fraction is 0.5, which gives tick 2.
  const move = ({ clientY }: PointerEvent) => {
    const { top, height } = rail.current!.getBoundingClientRect()
    const isAbove = clientY <= top - aboveRailPx
    drag.move(isAbove ? 0 : navigatorTickAt((clientY - top) / height, ticks.length), isAbove)
  }
  // `end` lets go of the held turns, but `ticks` is still the list drawn under the finger, so the
  // number fits it. Without a chosen tick it gives -1, for which there is no value and no jump.
  const jump = () => {
    const value = ticks[drag.end()]
    if (value !== undefined) onJump(value)
  }
  // A message is named by its place in the conversation, counted from 1. An archived turn's value
  // is no such place, so its tick's number is used.
  const nameOf = (value: number, at: number) =>
    `${tr('跳到第')}${archiveIndexOf(value) === undefined ? value + 1 : at + 1}`
  return (
    <div className={styles.dock} data-navigator>
      <button
        ref={toggle}
        type="button"
        className={styles.close}
        aria-expanded
        aria-label={tr('收起消息导航')}
        title={tr('收起消息导航')}
        onClick={onClose}
      >
        <Icon name="chevronUp" size={16} />
      </button>
      <fieldset
        ref={rail}
        aria-label={tr('消息导航')}
        className={styles.rail}
        data-more={hasEarlier || undefined}
        data-edge={edge}
        onPointerDown={(event) => {
          // `start` must come before `move`, which does nothing outside a drag.
          capturePointer(event)
          drag.start()
          move(event)
        }}
        onPointerMove={move}
        onPointerUp={jump}
        onPointerCancel={drag.cancel}
      >
        {ticks.map((value, at) => (
          <button
            key={value}
            type="button"
            tabIndex={-1}
            aria-label={nameOf(value, at)}
            aria-current={at === here ? 'location' : undefined}
            data-distance={tick < 0 ? undefined : Math.min(mostDistance, Math.abs(at - tick))}
            // A press with the finger has jumped already; this one is of a keyboard or a screen reader.
            onClick={({ detail }) => detail === 0 && onJump(value)}
          />
        ))}
        <TurnPreview drag={drag} turns={turns} ticks={ticks} />
      </fieldset>
    </div>
  )
}

/**
 * The height is 0 until the observer first reports, which it does soon after `observe`; until then
 * the rail has at most one tick.
 */
function useHeight(element: RefObject<HTMLElement | null>) {
  const [height, setHeight] = useState(0)
  useLayoutEffect(() => {
    const sizes = new ResizeObserver(() => setHeight(element.current?.clientHeight ?? 0))
    sizes.observe(element.current!)
    return () => sizes.disconnect()
  }, [element])
  return height
}

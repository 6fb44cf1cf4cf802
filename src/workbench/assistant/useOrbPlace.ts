/*
 * Turns pointer events on the orb into a place for it. While a drag is on, the point follows the
 * finger; otherwise it is worked out from the stored position and the present room, so it adapts
 * when the area, the insets or the floor change. Letting go turns the last point into a position,
 * which is kept in state and in the store.
 */
import { type PointerEvent, useLayoutEffect, useRef, useState } from 'react'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { capturePointer } from '#ui/gestures/capturePointer.ts'
import { TapOrDrag } from '#ui/gestures/TapOrDrag.ts'
import { useTouchesKept } from '#ui/gestures/useTouchesKept.ts'
import { useWindowSize } from '#ui/theme/safeArea.ts'
import { useStore } from '#ui/useStore.ts'
import { orbFloor } from './orbFloor.ts'
import {
  draggedPoint,
  droppedPosition,
  loadOrbPosition,
  type OrbRoom,
  restingPoint,
  saveOrbPosition,
} from './orbPlace.ts'
import { useBriefly } from './useBriefly.ts'

const snapMs = 450
/**
 * Limits the tilt both ways: a step of 10 gives 9, while a step of 20 would give 18 and is cut to
 * 14.
 */
const mostTilt = 14

function useSize() {
  const element = useRef<HTMLDivElement>(null)
  // Stands in until the layout effect has measured the element.
  const [size, setSize] = useState({ width: 960, height: 640 })
  useLayoutEffect(() => {
    const measured = element.current
    if (!measured) return
    const measure = () => {
      const { clientHeight: height, clientWidth: width } = measured
      // An element that isn't laid out measures 0; the last real size then stays, so the orb isn't
      // placed in a room without any.
      if (width > 0 && height > 0) setSize({ width, height })
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(measured)
    return () => observer.disconnect()
  }, [])
  return [element, size] as const
}

const pointOf = ({ clientX: x, clientY: y }: PointerEvent) => ({ x, y })

/** Where the orb is, and what a finger does with it. */
export function useOrbPlace(store: KeyValueStore, isWide: boolean) {
  const anchor = useRef<HTMLDivElement>(null)
  const [area, size] = useSize()
  useTouchesKept(anchor)
  const { insets } = useWindowSize()
  const { height: floor } = useStore(orbFloor)
  const [position, setPosition] = useState(() => loadOrbPosition(store, isWide))
  const [isSnapping, snap] = useBriefly(snapMs)
  const [gesture] = useState(() => new TapOrDrag())
  const { drag } = useStore(gesture)
  const room: OrbRoom = { ...size, isWide, covered: insets, floor }
  const point = drag ? draggedPoint(room, drag.to) : restingPoint(room, position)

  // Runs for a release, a cancel and a lost capture, so it can be called more than once for one
  // gesture; without a point from the gesture it does nothing. A cancelled drag still snaps, but
  // back to the old position, and nothing is stored.
  const end = (event: PointerEvent, isCancelled: boolean) => {
    const to = gesture.end(event.pointerId, isCancelled)
    if (!to) return
    snap()
    if (isCancelled) return
    const dropped = droppedPosition(room, draggedPoint(room, to))
    setPosition(dropped)
    saveOrbPosition(store, dropped)
  }
  return {
    anchor,
    /** Where it can be: an element over all of the workbench that no keyboard covers. */
    area,
    size,
    point,
    side: position.side,
    isSnapping,
    tilt: drag && Math.max(-mostTilt, Math.min(mostTilt, 0.9 * drag.step)),
    /** Whether a click on it is a tap. */
    isTap: gesture.click.bind(gesture),
    handlers: {
      onPointerDown(event: PointerEvent) {
        // Other mouse buttons and further fingers don't begin a gesture.
        if (event.button !== 0 || !event.isPrimary) return
        event.stopPropagation()
        capturePointer(event)
        gesture.begin(event.pointerId, pointOf(event), point)
      },
      onPointerMove: (event: PointerEvent) => gesture.move(event.pointerId, pointOf(event)),
      onPointerUp: (event: PointerEvent) => end(event, false),
      onPointerCancel: (event: PointerEvent) => end(event, true),
      onLostPointerCapture: (event: PointerEvent) => end(event, true),
    },
  }
}

export type OrbPlace = ReturnType<typeof useOrbPlace>

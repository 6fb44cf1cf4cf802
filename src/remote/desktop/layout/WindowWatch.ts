/*
 * Measures the window and keeps the result in a store. While listening, each resize or viewport
 * scroll measures anew and hands the previous snapshot back in, because the orientation can depend
 * on what it was before a keyboard came up.
 */
import { Store } from '#shared/Store.ts'
import { readSafeAreaInsets } from '#ui/theme/safeArea.ts'
import type { WindowMeasures } from './viewLayout.ts'

/** A phone's keyboard changes the height alone, or nearly so. */
const smallestTurnPx = 40

const isTextField = (element: Element | null) => element?.matches('input, textarea') === true

/** Whether the window lies, without taking a keyboard that came up for a turn of the phone. */
export const liesNow = (
  { width, height }: { width: number; height: number },
  before: { width: number; landscape: boolean } | undefined,
  typing: boolean,
) =>
  before && typing && Math.abs(width - before.width) <= smallestTurnPx ? before.landscape : width > height

/** The window's measures, for as long as somebody looks at them. */
export class WindowWatch extends Store<WindowMeasures> {
  constructor() {
    // There is no earlier look to hold on to here, so the sides alone decide the orientation.
    super(measure())
  }

  protected override whileHeard = () => {
    const ended = new AbortController()
    const { signal } = ended
    const look = () => {
      const { visual, insets, ...sizes } = measure(this.snapshot())
      const before = this.snapshot()
      // `measure` builds new objects every time. Keeping the old ones while their values are equal
      // spares whoever compares by identity a change that is none.
      this.change({
        ...sizes,
        visual: same(visual, before.visual) ? before.visual : visual,
        insets: same(insets, before.insets) ? before.insets : insets,
      })
    }
    window.addEventListener('resize', look, { signal })
    window.visualViewport?.addEventListener('resize', look, { signal })
    window.visualViewport?.addEventListener('scroll', look, { signal })
    // Catches what changed between the constructor and now, when nothing was listening.
    look()
    return () => ended.abort()
  }
}

function measure(before?: WindowMeasures): WindowMeasures {
  const { innerWidth: width, innerHeight: height, visualViewport } = window
  return {
    width,
    height,
    visual: { height: visualViewport?.height ?? height, top: visualViewport?.offsetTop ?? 0 },
    screenHeight: window.screen.height,
    insets: readSafeAreaInsets(),
    landscape: liesNow({ width, height }, before, isTextField(document.activeElement)),
  }
}

/**
 * Goes one level deep, which is enough for members that are plain numbers.
 */
const same = <Measures extends object>(a: Measures, b: Measures) =>
  (Object.keys(a) as (keyof Measures)[]).every((name) => a[name] === b[name])

import { useEffect, useState, useSyncExternalStore } from 'react'
import { isIos } from '#platform/native.ts'
import { nativeMiniAppScreenPlugin, type ScreenLeaseState } from '#platform/plugins/miniAppScreen.ts'
import { readSafeAreaInsets, type SafeAreaInsets } from '../theme/safeArea.ts'
import { useNativeMiniAppScreenState } from './screenState.ts'

type DuoDisplay = 'outer' | 'inner'
export type RailSide = 'left' | 'right'

/** The two displays by their shorter and longer side in px. */
const duoDisplaySizes = { outer: [466, 678], inner: [669, 951] } as const
const railInset = 40
const lateInsetsMs = [120, 500, 1500, 3000]

interface ScreenSize {
  width: number
  height: number
}

export function duoDisplayOf({ width, height }: ScreenSize): DuoDisplay | undefined {
  const [shorter, longer] = [width, height].map(Math.round).sort((a, b) => a - b)
  const matches = ([short, long]: readonly [number, number]) => short === shorter && long === longer
  return matches(duoDisplaySizes.outer) ? 'outer' : matches(duoDisplaySizes.inner) ? 'inner' : undefined
}

/** What the native shell decided for this device: '1' is one with two displays, '0' is none. */
const override = () => document.documentElement.dataset.duo

export function isDuoDisplayDevice() {
  const forced = override()
  if (forced === '1' || forced === '0') return forced === '1'
  return isIos && duoDisplayOf(screen) !== undefined
}

/** Where the navigation stands: on the side that the device keeps free for it. */
export function duoRailSide({ left, right }: SafeAreaInsets, enabled = true): RailSide | undefined {
  if (!enabled) return
  if (right >= railInset && right >= left) return 'right'
  return left >= railInset ? 'left' : undefined
}

function watchGeometry(listener: () => void) {
  const ended = new AbortController()
  const { signal } = ended
  window.addEventListener('resize', listener, { signal })
  window.addEventListener('orientationchange', listener, { signal })
  screen.orientation?.addEventListener('change', listener, { signal })
  return () => ended.abort()
}

const measuredDisplay = () => (isDuoDisplayDevice() ? duoDisplayOf(screen) : undefined)

/** The display in use on a device with two, else undefined. */
export function useDuoDisplayMode(): DuoDisplay | undefined {
  const told = useNativeMiniAppScreenState(nativeMiniAppScreenPlugin())?.duoDisplay
  const measured = useSyncExternalStore(watchGeometry, measuredDisplay)
  if (override() === '0') return
  return told === undefined ? measured : (told ?? undefined)
}

function railSideNow(native: ScreenLeaseState | undefined): RailSide | undefined {
  if (override() === '0') return
  if (native?.duoDisplay === undefined) return duoRailSide(readSafeAreaInsets(), isDuoDisplayDevice())
  return (native.duoDisplay && native.rail?.side) ?? undefined
}

/** The side of the navigation rail; the root element says in `data-duo-rail` whether there is one. */
export function useDuoRailSide() {
  const native = useNativeMiniAppScreenState(nativeMiniAppScreenPlugin())
  const [side, setSide] = useState(() => railSideNow(native))

  useEffect(() => {
    const read = () => setSide(railSideNow(native))
    read()
    const frame = requestAnimationFrame(read)
    const timers = lateInsetsMs.map((ms) => setTimeout(read, ms))
    const unwatch = watchGeometry(read)
    return () => {
      cancelAnimationFrame(frame)
      for (const timer of timers) clearTimeout(timer)
      unwatch()
    }
  }, [native])

  useEffect(() => {
    document.documentElement.dataset.duoRail = side ? '1' : '0'
  }, [side])
  return side
}

import type { KeyboardState } from '../keyboard.ts'
import type { IpadKeyboard } from './nativeKeyboard.ts'

const keyboardOpenThreshold = 100
const smallestKeyboard = 180
const largestShare = 0.65
const fixWindowMs = 1000
const mostFixes = 6
const fixPauseMs = 40

export interface Reading {
  now: number
  innerHeight: number
  viewport: { width: number; height: number; offsetTop: number; scale: number }
  scrollY: number
  fieldFocused: boolean
  /** A field brings up a keyboard on the screen; elsewhere a window that gets lower is just that. */
  touchKeyboard: boolean
  /** The native shell keeps the page in place by itself. */
  nativeScroll: boolean
  ipad?: IpadKeyboard
}

/** A short time after the keyboard opened, in which the page is put back when the browser shifts it. */
interface FixWindow {
  width: number
  until: number
  fixes: number
  lastFix: number
}

type ByWidth = Readonly<Record<number, number>>

export interface Tracked {
  open: boolean
  width: number
  height: number
  liveHeight: number
  /** The tallest viewport of each width without a keyboard. */
  baselines: ByWidth
  /** The settled keyboard height of each width. */
  keyboardHeights: ByWidth
  /** What `--kb` was last set to. */
  cover?: number
  fix?: FixWindow
}

export const nothingTracked = (keyboardHeights: ByWidth = {}): Tracked => ({
  open: false,
  width: 0,
  height: 0,
  liveHeight: 0,
  baselines: {},
  keyboardHeights,
})

export interface Step {
  next: Tracked
  scrollToTop: boolean
  /** A lower keyboard than the remembered one: believed when it stays. */
  unsettled: boolean
}

export function viewportStep(last: Tracked, reading: Reading): Step {
  const { innerHeight, viewport, fieldFocused, touchKeyboard, nativeScroll, ipad } = reading
  const width = Math.round(viewport.width)
  const { height } = viewport

  const known = last.baselines[width] ?? 0
  const closing = last.liveHeight > 0 && height > last.height && height < known
  const baseline = (!fieldFocused && !last.open && !closing) || height > known ? height : known
  const shrunk = baseline - height

  const hidden = innerHeight - height
  const covered = hidden - (nativeScroll ? 0 : viewport.offsetTop) > keyboardOpenThreshold
  const squeezed = touchKeyboard && (fieldFocused || last.open) && shrunk > keyboardOpenThreshold
  const open = ipad ? ipad.visible : covered || squeezed

  const { fix, scrollToTop } = nextFix(last, reading, open, width)

  const inPlace = nativeScroll || (fix !== undefined && fix.fixes > 0)
  const overlap = ipad ? Math.min(ipad.overlap, innerHeight) : hidden - (inPlace ? 0 : viewport.offsetTop)
  const cover = ipad || overlap > keyboardOpenThreshold ? Math.round(overlap) : 0
  const coverMoved = last.cover === undefined || Math.abs(cover - last.cover) >= 2

  const live = ipad ? overlap : Math.max(overlap, 0, shrunk)
  const liveHeight = (open || last.open || closing) && live > 2 ? Math.round(live) : 0

  const believable = open && liveHeight >= smallestKeyboard && liveHeight <= baseline * largestShare
  const remembered = last.keyboardHeights[width] ?? 0
  const settled = believable && liveHeight >= remembered
  return {
    next: {
      open,
      width,
      height,
      liveHeight,
      baselines: { ...last.baselines, [width]: baseline },
      keyboardHeights: settled ? { ...last.keyboardHeights, [width]: liveHeight } : last.keyboardHeights,
      cover: coverMoved ? cover : last.cover,
      fix,
    },
    scrollToTop,
    unsettled: believable && !settled,
  }
}

function nextFix(last: Tracked, reading: Reading, open: boolean, width: number) {
  const { now, viewport, fieldFocused, nativeScroll } = reading
  const justOpened = open && !last.open
  const fix = justOpened ? { width, until: now + fixWindowMs, fixes: 0, lastFix: -fixPauseMs } : last.fix
  const over =
    !fix || !open || !fieldFocused || width !== fix.width || now >= fix.until || viewport.scale !== 1
  if (over || nativeScroll) return { scrollToTop: false }

  const shifted = reading.scrollY > 1 || viewport.offsetTop > 1
  if (!shifted) return { fix: fix.fixes ? undefined : fix, scrollToTop: false }
  const mayFix = fix.fixes < mostFixes && now - fix.lastFix >= fixPauseMs
  return { fix: mayFix ? { ...fix, fixes: fix.fixes + 1, lastFix: now } : fix, scrollToTop: mayFix }
}

/** The lower height has stayed: it is the keyboard's height from now on. */
export const settle = (tracked: Tracked): Tracked => ({
  ...tracked,
  keyboardHeights: { ...tracked.keyboardHeights, [tracked.width]: tracked.liveHeight },
})

export const keyboardStateOf = ({ open, liveHeight, keyboardHeights, width }: Tracked): KeyboardState => ({
  open,
  liveHeight,
  rememberedHeight: keyboardHeights[width] ?? 0,
})

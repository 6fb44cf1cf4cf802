import type { SafeAreaInsets } from '#ui/theme/safeArea.ts'
import { type Area, placeHeader, placeToolbar } from './placeControls.ts'
import { type Rotation, type Size, sceneRect } from './scene.ts'

/** What is known of the screen beyond what the page sees by itself. */
export interface ScreenFacts {
  nativeViewport?: Size | undefined
  /** How much of the page the phone's keyboard covers, where the system tells it. */
  nativeKeyboardOverlap?: number | undefined
  orientation?: string | undefined
  safeAreaInsets?: SafeAreaInsets | undefined
  /** Stands at one side of an unfolded screen. */
  duoRail?: { side: string; width: number; top: number } | undefined
  immersiveCanvas?: boolean | undefined
  /** Parts of the screen that no control may lie in. */
  occlusions?: readonly { x: number; y: number; width: number; height: number }[] | undefined
  /** 90 has the scene lie on a phone that stands. */
  displayRotation?: Rotation | undefined
}

export interface WindowMeasures extends Size {
  /** The part that the phone's keyboard leaves. */
  visual: { height: number; top: number }
  screenHeight: number
  insets: SafeAreaInsets
  /** Broader than high, by the last look that no keyboard could deceive. */
  landscape: boolean
}

/** How everything stood when the keyboard opened: the picture keeps its size while there is less room. */
export interface KeyboardSnapshot {
  stage: Size
  visible: Size
  nativeHeight: number | undefined
  screenHeight: number
  rotation: Rotation
  landscape: boolean
  headerHeight: number
}

export interface ViewMeasures {
  screen: ScreenFacts
  window: WindowMeasures
  /** The window's size when no keyboard was open. */
  full: Size
  /** What surrounds the picture, in scene pixels. */
  stage: Size
  headerHeight: number
  keyboardOpen: boolean
  snapshot: KeyboardSnapshot | undefined
  /** The picture's width by its height. */
  aspect: number
}

const narrowestRail = 44

const isFinitePx = (value: unknown): value is number => Number.isFinite(value)

function railOf({ duoRail }: ScreenFacts) {
  if (!duoRail || !['left', 'right'].includes(duoRail.side)) return
  return isFinitePx(duoRail.width) && duoRail.width >= narrowestRail ? duoRail : undefined
}

/** The part of the window that the view may use, so that the phone's keyboard never covers it. */
function visibleArea({ screen, window, full }: ViewMeasures) {
  const { nativeViewport: native, nativeKeyboardOverlap: overlap } = screen
  if (!isFinitePx(overlap)) return { width: window.width, ...window.visual }
  const remembered = full.width === window.width ? Math.max(window.height, full.height) : window.height
  const fullHeight = native?.width === window.width ? native.height : remembered
  return {
    width: window.width,
    height: Math.max(0, Math.min(fullHeight - overlap, window.height)),
    top: 0,
  }
}

function turned({ top, right, bottom, left }: SafeAreaInsets, rotation: Rotation): SafeAreaInsets {
  return rotation === 90
    ? { top: right, right: bottom, bottom: left, left: top }
    : { top, right, bottom, left }
}

function occludedAreas(screen: ScreenFacts, visible: Size & { top: number }, rotation: Rotation): Area[] {
  const rail = railOf(screen)
  const railX = rail?.side === 'right' ? visible.width - rail.width : 0
  const railArea = rail ? [{ x: railX, y: 0, width: rail.width, height: rail.top }] : []
  return (screen.occlusions ?? railArea).flatMap((area) => {
    const left = Math.max(0, area.x)
    const top = Math.max(0, area.y - visible.top)
    const width = Math.min(visible.width, area.x + area.width) - left
    const height = Math.min(visible.height, area.y - visible.top + area.height) - top
    if (!(width > 0 && height > 0)) return []
    return [sceneRect({ left, top, width, height }, { ...visible, left: 0, top: 0 }, rotation)]
  })
}

/** From all that can be measured to where everything stands; its lengths are those of the scene. */
export function arrangeView(measures: ViewMeasures) {
  const { screen, window, snapshot, keyboardOpen, stage } = measures
  const { nativeViewport: native } = screen
  const rotation: Rotation = screen.displayRotation === 90 ? 90 : 0
  const isUpright = screen.orientation ? screen.orientation !== 'landscape' : !window.landscape
  const landscape = rotation === 90 || !isUpright
  const edgeToEdge = Boolean(screen.immersiveCanvas || railOf(screen))
  const visible = visibleArea(measures)

  const geometryChanged =
    snapshot !== undefined &&
    (snapshot.rotation !== rotation ||
      snapshot.landscape !== landscape ||
      snapshot.visible.width !== visible.width ||
      snapshot.screenHeight !== window.screenHeight ||
      (native?.width === visible.width && native.height !== snapshot.nativeHeight))
  /** The phone's keyboard is still going away. */
  const closing =
    !keyboardOpen &&
    snapshot !== undefined &&
    !geometryChanged &&
    visible.height < snapshot.visible.height - 1

  const unobstructed = native?.height ?? window.height
  const keyboardReference = geometryChanged || !snapshot ? unobstructed : snapshot.visible.height
  const imeHeight = keyboardOpen ? Math.max(0, keyboardReference - visible.top - visible.height) : 0

  const given = screen.safeAreaInsets ?? window.insets
  const side = railOf(screen)?.side
  const keepsSides = !(edgeToEdge && screen.occlusions)
  const insets = turned(
    {
      top: Math.max(0, given.top - visible.top),
      bottom: Math.max(0, given.bottom - imeHeight),
      left: keepsSides && side !== 'left' ? given.left : 0,
      right: keepsSides && side !== 'right' ? given.right : 0,
    },
    rotation,
  )
  const scene = {
    width: rotation ? visible.height : visible.width,
    height: rotation ? visible.width : visible.height,
  }

  const fitBox = () => {
    if (!snapshot || !(keyboardOpen || closing)) return stage
    if (!geometryChanged) return snapshot.stage
    const grown = snapshot.visible.height + window.screenHeight - snapshot.screenHeight
    const height = native?.height ?? Math.max(window.height, grown)
    const isPadded = !edgeToEdge
    const headerHeight = edgeToEdge || landscape ? 0 : snapshot.headerHeight || measures.headerHeight
    return {
      width: (rotation ? height : visible.width) - (isPadded ? insets.left + insets.right : 0),
      height:
        (rotation ? visible.width : height) - (isPadded ? insets.top + insets.bottom : 0) - headerHeight,
    }
  }
  const box = fitBox()
  const videoWidth = Math.max(0, Math.min(box.width, box.height * measures.aspect))

  const occluded = occludedAreas(screen, visible, rotation)
  return {
    rotation,
    landscape,
    edgeToEdge,
    /** In the window. */
    visible,
    scene,
    insets,
    geometryChanged,
    closing,
    /** The phone's keyboard, while the view's own panel is open. */
    imeHeight,
    /** The same as long as the phone's keyboard is as high as it was. */
    layoutKey: [visible.width, keyboardReference, rotation, landscape].join('/'),
    /** The picture before anybody zooms it. */
    video: { width: videoWidth, height: videoWidth / measures.aspect },
    header: placeHeader(scene, insets, occluded),
    toolbar: placeToolbar({ scene, insets, stage, occluded, keyboardOpen, landscape, rotation }),
  }
}

export type ViewLayout = ReturnType<typeof arrangeView>

export const takeSnapshot = (measures: ViewMeasures): KeyboardSnapshot => {
  const { rotation, landscape, edgeToEdge, visible } = arrangeView(measures)
  return {
    stage: measures.stage,
    visible: { width: visible.width, height: visible.height },
    nativeHeight: measures.screen.nativeViewport?.height,
    screenHeight: measures.window.screenHeight,
    rotation,
    landscape,
    headerHeight: edgeToEdge || landscape ? 0 : measures.headerHeight,
  }
}

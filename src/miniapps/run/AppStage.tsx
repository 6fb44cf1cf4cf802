import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useLocale } from '#i18n/locale.ts'
import type { ScreenOrientationName } from '#platform/plugins/miniAppScreen.ts'
import { isRecord } from '#shared/records.ts'
import { EarlyGuestFrame, type GuestAnswer } from '#ui/GuestFrame.tsx'
import { getKeyboardState, subscribeKeyboardState } from '#ui/keyboard.ts'
import type { MiniAppLaunch } from '../records/launch.ts'
import styles from './AppStage.module.css'
import type { appFacts } from './appFacts.ts'
import {
  fitCanvasToStage,
  measuredStage,
  miniAppCanvasSize,
  phoneBarHeight,
  placeOnStage,
  type Size,
  type Stage,
} from './canvas.ts'
import type { MiniAppRun } from './MiniAppRun.ts'
import { runtimePage } from './runtimePage.ts'

interface Props {
  run: MiniAppRun
  /** Once the app's page may load. */
  launch: MiniAppLaunch | undefined
  name: string
  canvas: ReturnType<typeof appFacts>['canvas']
  orientation: ScreenOrientationName
  /** Something of ours lies over the app's page, so that it gets neither taps nor keys. */
  isCovered: boolean
}

/** Until the launch tells more; without a proper one it fails. */
const unknownCanvas: Size = { width: 360, height: 640 }

/** The page of a running app, as large as its author has drawn it and scaled to fit. */
export function AppStage({ run, launch, name, canvas, orientation, isCovered }: Props) {
  const stage = useRef<HTMLDivElement>(null)
  const size = useStageSize(stage)
  const locale = useLocale()
  const drawn = miniAppCanvasSize(canvas, orientation) ?? unknownCanvas
  const { width, height } = size ? fitCanvasToStage(drawn, size) : drawn
  useLayoutEffect(
    () => run.showAs({ width, height, orientation }, locale),
    [run, width, height, orientation, locale],
  )
  useEffect(() => {
    // The button that has let the app in is gone, and its focus with it.
    if (!isCovered && document.activeElement === document.body)
      stage.current?.querySelector('iframe')?.focus()
  }, [isCovered])

  const heard = (word: unknown, answer: GuestAnswer) => {
    if (!isRecord(word)) return
    if (word.frame === 'loaded') run.pageLoaded()
    else if (word.frame === 'left') run.pageLeft()
    else run.heard(word.posted, answer)
  }
  return (
    <div ref={stage} className={styles.stage} inert={isCovered}>
      {size && (
        <EarlyGuestFrame
          html={launch && runtimePage(launch.entryUrl, name)}
          title={name}
          className={styles.page}
          style={{ width, height, ...placeOnStage({ width, height }, size) }}
          onMessage={heard}
          onLeave={run.pageLeft}
        />
      )}
    </div>
  )
}

function useStageSize(stage: React.RefObject<HTMLElement | null>) {
  const [size, setSize] = useState<Stage>()
  useLayoutEffect(() => {
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = stage.current!
      // A window on a desktop has no bars that come and go, and neither has a phone that shows its keyboard.
      const hasBars = getKeyboardState().liveHeight === 0 && matchMedia('(pointer: coarse)').matches
      setSize((last) => measuredStage(last, { width, height }, hasBars ? phoneBarHeight : 0))
    }
    // It also tells the first size, and needs no layout of its own for that.
    const sizes = new ResizeObserver(measure)
    sizes.observe(stage.current!)
    const unsubscribe = subscribeKeyboardState(measure)
    return () => {
      sizes.disconnect()
      unsubscribe()
    }
  }, [stage])
  return size
}

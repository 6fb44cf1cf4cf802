/*
 * Mounts one picker over the whole screen. It creates the MediaPicker model, starts it after
 * mounting, gives it to the parts below through PickerContext and ends it on unmount. The body,
 * the full-size viewer and the toast are drawn from the model's state. When that state turns to
 * leaving, the frame slides away and a timer then calls onGone, so the result and the removal are
 * reported separately.
 */
import { useEffect, useState } from 'react'
import { systemClock } from '#platform/clock.ts'
import { prefersReducedMotion } from '#ui/motion.ts'
import { tellNews } from '#ui/tellNews.ts'
import { useStore } from '#ui/useStore.ts'
import { gridMetrics } from '../grid/gridMath.ts'
import { previewPixels, thumbPixels } from '../library/mediaUrls.ts'
import type { PickerOptions } from '../options/pickerOptions.ts'
import type { PickerResult } from '../PickerResult.ts'
import { PickerPreviewViewer } from '../preview/PickerPreviewViewer.tsx'
import { MediaPicker } from './MediaPicker.ts'
import styles from './MediaPickerRoot.module.css'
import { PickerBody } from './PickerBody.tsx'
import { PickerContext } from './PickerContext.ts'
import { PickerFrame } from './PickerFrame.tsx'
import type { PickerDeps } from './pickerDeps.ts'

interface Props {
  config: PickerOptions
  deps: PickerDeps
  openedAt: number
  /** Called once, with what was picked. */
  onResult: (result: PickerResult) => void
  /** Called when the picker has left the screen. */
  onGone: () => void
}

const leaveMs = 220

/**
 * Passed on as a function, so window size and pixel ratio are read at the time of a call. The
 * preview goes by the longer side: 400 by 800 and 800 by 400 both give 800.
 */
const screenSizes = (zoom = 1) => ({
  thumb: thumbPixels(gridMetrics(innerWidth).cell, devicePixelRatio),
  preview: previewPixels(Math.max(innerWidth, innerHeight), devicePixelRatio, zoom),
})

/** The photos and videos of the phone, on the whole screen. */
export function MediaPickerRoot({ config, deps, openedAt, onResult, onGone }: Props) {
  // The initializer ties the picker to the first props; a later render with other options or deps
  // doesn't reach it.
  const [picker] = useState(
    () => new MediaPicker({ options: config, deps, sizes: screenSizes, openedAt, onResult }),
  )
  const { leaving, toast, preview } = useStore(picker)
  useEffect(() => {
    picker.start()
    // Runs in the frame after mounting. PickerTrace keeps the first time only, so a repeated
    // effect can't overwrite it.
    requestAnimationFrame(() => picker.trace.reached('firstFrameMs'))
    return picker.end
  }, [picker])
  useEffect(() => {
    // What `after` returns becomes the effect's cleanup. With reduced motion the wait is 0 instead
    // of 220 ms.
    if (leaving) return systemClock.after(prefersReducedMotion() ? 0 : leaveMs, onGone)
  }, [leaving])

  return (
    <PickerContext value={picker}>
      <PickerFrame onBack={picker.back} leaving={leaving}>
        <PickerBody />
        {preview && <PickerPreviewViewer target={preview} />}
        {toast && (
          <p
            key={toast.key}
            ref={tellNews}
            role="status"
            className={styles.toast}
            data-high={preview !== undefined}
          >
            {toast.text}
          </p>
        )}
      </PickerFrame>
    </PickerContext>
  )
}

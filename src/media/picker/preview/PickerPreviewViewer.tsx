/*
 * Places the preview over the picker and pages through its target. The position isn't kept here:
 * turning or closing goes through `picker.show`, and the new target comes back as a prop. Local
 * state covers only whether the bars are hidden and when a video last began to play.
 */
import { useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { ViewerFrame } from '../../viewer/frame/ViewerFrame.tsx'
import { usePicker } from '../screen/PickerContext.ts'
import { type PreviewTarget, previewCount, previewItem } from '../screen/preview.ts'
import { PickerPreviewItem } from './PickerPreviewItem.tsx'
import styles from './PickerPreviewViewer.module.css'
import { PreviewFoot } from './PreviewFoot.tsx'
import { PreviewHead } from './PreviewHead.tsx'

/** How far around the shown item the listing is kept filled. */
const reach = 6
/**
 * A tap this soon after a video starts is taken for the one that started it.
 */
const sameTapMs = 600

/** Shows the items of a listing, or those that are picked, in full. */
export function PickerPreviewViewer({ target }: { target: PreviewTarget }) {
  const tr = useTr()
  const picker = usePicker()
  const [bare, setBare] = useState(false)
  // Starts infinitely far back, so the first tap counts even right after opening.
  const playedAt = useRef(Number.NEGATIVE_INFINITY)
  const count = previewCount(target)
  const { index } = target
  const session = target.mode === 'album' ? target.session : undefined
  useEffect(() => {
    // Index 10 asks for 4 to 17. It is repeated whenever the session reports a change, and picked
    // items have no session to fill.
    const fetchNext = () => session?.ensure(index - reach, index + reach + 1)
    fetchNext()
    return session?.subscribe(fetchNext)
  }, [session, index])

  const played = () => {
    // With play at 5000 and the tap at 5200, the gap of 200 ms leaves the bars hidden.
    playedAt.current = performance.now()
    setBare(true)
  }
  /** The tap that starts a video arrives here as well. */
  const tapped = () => {
    if (performance.now() - playedAt.current > sameTapMs) setBare((now) => !now)
  }

  return (
    <div className={styles.layer}>
      <ViewerFrame
        label={tr('预览')}
        onClose={() => picker.show(undefined)}
        page={{ key: previewItem(target)?.item.id ?? index, index }}
        pages={{
          next: index < count - 1,
          previous: index > 0,
          turn: (step) => picker.show({ ...target, index: index + step }),
        }}
        pane={(step) => (
          <PickerPreviewItem target={target} index={index + step} current={step === 0} onPlay={played} />
        )}
        presses={{ tap: tapped }}
      >
        {!bare && <PreviewHead target={target} count={count} />}
        {!bare && <PreviewFoot target={target} />}
      </ViewerFrame>
    </div>
  )
}

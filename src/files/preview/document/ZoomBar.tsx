/*
 * Shows the zoom of a ZoomStage as a percentage and passes presses to it. The bar holds no zoom
 * itself, so pinches, keys and wheel move the figure too.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { useStore } from '#ui/useStore.ts'
import styles from './document.module.css'
import { previewZoomMax, previewZoomMin } from './previewZoom.ts'
import type { ZoomStage } from './ZoomStage.ts'

export function ZoomBar({ stage }: { stage: ZoomStage }) {
  const tr = useTr()
  // The stage clamps to the exact limits, so the buttons do get disabled: from 0.512 one step down
  // would give 0.4096 and becomes 0.5.
  const zoom = useStore(stage, ({ zoom }) => zoom)
  return (
    <div className={styles.zoom} role="toolbar" aria-label={tr('缩放')}>
      <IconButton
        icon="minus"
        size={18}
        label={tr('缩小')}
        disabled={zoom <= previewZoomMin}
        onClick={stage.zoomOut}
      />
      <output className={styles.level} aria-label={tr('缩放比例')}>
        {Math.round(zoom * 100)}%
      </output>
      <IconButton icon="plus" label={tr('放大')} disabled={zoom >= previewZoomMax} onClick={stage.zoomIn} />
      <span className={styles.fit}>
        <Button kind="text" size="small" onClick={stage.fitWidth}>
          {tr('适合宽度')}
        </Button>
      </span>
    </div>
  )
}

import type { CSSProperties } from 'react'
import { useStore } from '#ui/useStore.ts'
import { useRemoteTr } from '../../remoteTr.ts'
import { MouseButtons } from '../input/MouseButtons.tsx'
import { ScrollRocker } from '../input/ScrollRocker.tsx'
import styles from './MousePad.module.css'
import { canInput, type OpenDesktop } from './OpenDesktop.ts'

interface Props {
  desktop: OpenDesktop
  /** From the right edge and the bottom of the scene. */
  right: number
  bottom: number
}

/** The buttons and the wheel of a mouse, under a word on what the hand is doing. */
export function MousePad({ desktop, right, bottom }: Props) {
  const tr = useRemoteTr()
  const { snapshot, mode, showsMouseButtons, dragLocked, releaseVersion } = useStore(desktop)
  const hasButtons = snapshot.phase === 'connected' && mode === 'mouse' && showsMouseButtons
  const disabled = !canInput(snapshot)
  return (
    <div className={styles.pad} style={{ right, bottom } as CSSProperties}>
      <PictureState desktop={desktop} />
      {hasButtons && (
        // biome-ignore lint/a11y/useSemanticElements: no form field stands in it
        <div role="group" aria-label={tr('鼠标按键')} className={styles.mouse}>
          <MouseButtons
            disabled={disabled}
            dragLocked={dragLocked}
            onClick={(button) => desktop.mapper.click(button)}
            onDragLock={desktop.setDragLock}
          />
          <ScrollRocker
            disabled={disabled}
            send={desktop.send}
            sceneY={(event) => desktop.inScene(event).y}
            releaseVersion={releaseVersion}
          />
        </div>
      )}
    </div>
  )
}

/** That something is being dragged, or how far the picture is zoomed. */
function PictureState({ desktop }: { desktop: OpenDesktop }) {
  const tr = useRemoteTr()
  const { longDragging, dragLocked, transform } = useStore(desktop)
  if (longDragging || dragLocked) {
    const text = longDragging ? '正在拖拽 · 抬手结束' : '拖拽已锁定 · 再点松开'
    return <p className={styles.state}>{tr(text)}</p>
  }
  if (transform.scale <= 1.01) return null
  return (
    <button type="button" className={styles.state} onClick={desktop.fit}>
      {Math.round(transform.scale * 100)}% · {tr('适应')}
    </button>
  )
}

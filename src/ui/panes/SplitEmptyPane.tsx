import { useContext } from 'react'
import { PaneActiveContext } from '../layers/back.ts'
import styles from './SplitEmptyPane.module.css'
import { EmptyPaneScene } from './scenes/EmptyPaneScene.tsx'
import type { Scene } from './scenes/SceneArt.tsx'

interface Props {
  scene: Scene
  /** Translated; none where the list has nothing to choose. */
  title?: string | undefined
  hint?: string
}

/** What a detail column shows while nothing is selected. */
export function SplitEmptyPane({ scene, title, hint }: Props) {
  const active = useContext(PaneActiveContext)
  return (
    <div className={styles.pane}>
      <EmptyPaneScene scene={scene} active={active}>
        {title && (
          <div>
            <h2 className={styles.title}>{title}</h2>
            {hint && <p className={styles.hint}>{hint}</p>}
          </div>
        )}
      </EmptyPaneScene>
    </div>
  )
}

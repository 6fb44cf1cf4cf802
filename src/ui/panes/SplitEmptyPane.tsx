import { useContext } from 'react'
import { PaneActiveContext } from '../layers/back.ts'
import styles from './SplitEmptyPane.module.css'
import { EmptyPaneScene } from './scenes/EmptyPaneScene.tsx'
import type { Scene } from './scenes/SceneArt.tsx'

/** What a detail column shows while nothing is selected; the texts come translated. */
export function SplitEmptyPane({ scene, title, hint }: { scene: Scene; title: string; hint?: string }) {
  const active = useContext(PaneActiveContext)
  return (
    <div className={styles.pane}>
      <EmptyPaneScene scene={scene} active={active}>
        <div>
          <h2 className={styles.title}>{title}</h2>
          {hint && <p className={styles.hint}>{hint}</p>}
        </div>
      </EmptyPaneScene>
    </div>
  )
}

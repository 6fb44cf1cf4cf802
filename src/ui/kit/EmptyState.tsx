import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { type Scene, SceneArt } from '../panes/scenes/SceneArt.tsx'
import { Button } from './Button.tsx'
import styles from './EmptyState.module.css'

interface Props {
  scene: Scene
  /** One sentence: what would stand here, or how it comes to be. */
  text: ReactNode
  /** At most one button. */
  action?: { label: string; onClick: () => void }
}

export const EmptyState = ({ scene, text, action }: Props) => (
  <div className={styles.empty}>
    <SceneArt scene={scene} />
    <p className={styles.text}>{text}</p>
    {action && <Button onClick={action.onClick}>{action.label}</Button>}
  </div>
)

interface ErrorProps {
  scene: Scene
  /** What went wrong, translated. */
  message: string
  onRetry: () => void
  busy?: boolean
}

export function ErrorState({ scene, message, onRetry, busy }: ErrorProps) {
  const tr = useTr()
  return (
    <div className={styles.empty} role="alert">
      <SceneArt scene={scene} />
      <p className={styles.text}>{message}</p>
      <Button icon="refresh" busy={busy} onClick={onRetry}>
        {tr('重试')}
      </Button>
    </div>
  )
}

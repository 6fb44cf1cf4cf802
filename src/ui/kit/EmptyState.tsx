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

/** Each line is balanced for itself, which browsers do for blocks only. */
const linesOf = (text: ReactNode) =>
  typeof text === 'string'
    ? text.split('\n').map((line) => (
        <span key={line} className={styles.line}>
          {line}
        </span>
      ))
    : text

export const EmptyState = ({ scene, text, action }: Props) => (
  <div className={styles.empty}>
    <SceneArt scene={scene} />
    <p className={styles.text}>{linesOf(text)}</p>
    {action && <Button onClick={action.onClick}>{action.label}</Button>}
  </div>
)

interface ErrorProps {
  scene: Scene
  /** What went wrong, translated. */
  message: string
  /** What the button says in place of "重试", translated. */
  retry?: string
  onRetry: () => void
  busy?: boolean
}

export function ErrorState({ scene, message, retry, onRetry, busy }: ErrorProps) {
  const tr = useTr()
  return (
    <div className={styles.empty} role="alert">
      <SceneArt scene={scene} />
      <p className={styles.text}>{linesOf(message)}</p>
      <Button icon="refresh" busy={busy} onClick={onRetry}>
        {retry ?? tr('重试')}
      </Button>
    </div>
  )
}

/*
 * Draws a permission request with its risk mark, description, command and paths, and the buttons
 * that answer it. It keeps no state of its own: a button hands its fixed decision to onDecide, and
 * a failed answer comes back from the parent as error while the buttons stay usable. The ways of
 * allowing differ only in their scope; refusing is sent with scope once.
 */
import { keepFieldFocus } from '#composer/keepFieldFocus.ts'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/Icon.tsx'
import { Button, type ButtonProps } from '#ui/kit/Button.tsx'
import type { PermissionDecision, PermissionRequest } from './asks.ts'
import styles from './request.module.css'

/**
 * Further paths are summed up in one last row: of six paths the first four are listed, followed by
 * +2, while exactly four get no such row.
 */
const shownPaths = 4

interface Props {
  request: PermissionRequest
  /** Why the last answer didn't arrive. */
  error?: string
  onDecide: (decision: PermissionDecision) => void
}

/** The assistant wants to do something that needs the user's leave. */
export function PermissionForm({ request, error, onDecide }: Props) {
  const tr = useTr()
  const { title, toolName, description, command, paths = [], risk, outsideWorkspace } = request
  // With || an empty title falls through to the tool name, and an empty tool name to the general
  // heading, so the section is never left without a label.
  const name = title || toolName || tr('操作确认')
  const choice = (label: string, decision: PermissionDecision, kind?: ButtonProps['kind']) => (
    <Button kind={kind} onMouseDown={keepFieldFocus} onClick={() => onDecide(decision)}>
      {label}
    </Button>
  )
  return (
    <section className={styles.request} aria-label={name}>
      <div className={styles.content}>
        <h2 className={styles.title} data-risk={risk === 'high' || outsideWorkspace || undefined}>
          {(risk === 'high' || outsideWorkspace) && <Icon name="warn" size={20} full />}
          {name}
        </h2>
        {description && <p className={styles.description}>{description}</p>}
        {command && <pre className={styles.command}>{command}</pre>}
        {paths.length > 0 && (
          <ul className={styles.paths}>
            {paths.slice(0, shownPaths).map((path) => (
              <li key={path}>
                <Icon name="file" size={16} />
                {path}
              </li>
            ))}
            {paths.length > shownPaths && <li>+{paths.length - shownPaths}</li>}
          </ul>
        )}
        <p className={styles.hint}>{tr('任务会一直等你回应,不会超时;也可随时停止任务。')}</p>
      </div>
      {error && (
        <p role="alert" className={styles.error}>
          {tr(error)}
        </p>
      )}
      <div className={styles.choices}>
        {choice(tr('拒绝'), { behavior: 'deny', scope: 'once' })}
        {choice(tr('允许一次'), { behavior: 'allow', scope: 'once' }, 'primary')}
        {choice(tr('本次会话允许'), { behavior: 'allow', scope: 'session' }, 'text')}
        {choice(tr('总是允许'), { behavior: 'allow', scope: 'always' }, 'text')}
      </div>
    </section>
  )
}

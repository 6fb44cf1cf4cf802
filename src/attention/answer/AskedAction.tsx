/*
 * Draws the action that a permission request is about: its description, the command and the paths
 * it names. The three parts don't depend on one another, and one that is missing or empty leaves
 * no element behind. All texts go through RevealedText, so a change in how they are displayed
 * belongs there.
 */
import { Icon } from '#ui/icons/Icon.tsx'
import { RevealedText } from '#ui/texts/RevealedText.tsx'
import type { PermissionRequest } from './asks.ts'
import own from './PermissionSheet.module.css'
import styles from './request.module.css'

/** What the assistant wants to do, in words and to the letter. */
export function AskedAction({
  description,
  command,
  paths = [],
}: Pick<PermissionRequest, 'description' | 'command' | 'paths'>) {
  return (
    <>
      {description && (
        <p className={styles.description}>
          <RevealedText text={description} />
        </p>
      )}
      {command && (
        <pre className={own.command}>
          <RevealedText text={command} />
        </pre>
      )}
      {paths.length > 0 && (
        <ul className={own.paths}>
          {paths.map((path, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a path may come twice
            <li key={index}>
              <Icon name="file" size={16} />
              <span className={own.text}>
                <RevealedText text={path} />
              </span>
            </li>
          ))}
        </ul>
      )}
    </>
  )
}

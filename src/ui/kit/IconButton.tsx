/*
 * Draws a button that shows nothing but an icon, with its label as tooltip and accessible name and
 * an optional count. The remaining props are spread after `type` and `title`, so a caller can
 * replace those two but not the class or the tone.
 */
import type { ComponentProps } from 'react'
import { Icon } from '../icons/Icon.tsx'
import type { IconName } from '../icons/iconPaths.ts'
import { Badge } from './Badge.tsx'
import styles from './IconButton.module.css'

const large: ReadonlySet<IconName> = new Set(['more', 'chevronLeft', 'chevronRight'])
const spare: ReadonlySet<IconName> = new Set(['plus', 'close', 'dots'])

/**
 * An icon in neither set gets 20.
 */
const usualSize = (icon: IconName) => (large.has(icon) ? 26 : spare.has(icon) ? 18 : 20)

interface Props extends Omit<ComponentProps<'button'>, 'className' | 'style' | 'children' | 'aria-label'> {
  icon: IconName
  /** What the button does, for those who don't see the icon. */
  label: string
  /** Without it, the size that the icon has in page headers. */
  size?: number
  tone?: 'text' | 'dim' | 'faint'
  count?: number
}

export function IconButton({
  icon,
  label,
  size = usualSize(icon),
  tone = 'text',
  count = 0,
  ...rest
}: Props) {
  // The `aria-label` replaces the button's content for screen readers, so it has to carry the
  // count too.
  return (
    <button
      type="button"
      title={label}
      {...rest}
      className={styles.button}
      data-tone={tone}
      aria-label={count > 0 ? `${label} ${count}` : label}
    >
      <Icon name={icon} size={size} full={!icon.startsWith('chevron')} />
      {count > 0 && (
        <span className={styles.count}>
          <Badge count={count} on="button" />
        </span>
      )}
    </button>
  )
}

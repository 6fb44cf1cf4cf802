import type { ComponentProps, MouseEvent } from 'react'
import { Icon } from '../icons/Icon.tsx'
import type { IconName } from '../icons/iconPaths.ts'
import { tellSameTrouble } from '../tellSameTrouble.ts'
import styles from './Button.module.css'
import { Spinner } from './Spinner.tsx'

const iconSizes = { normal: 18, tall: 18, pill: 16, small: 14 } as const

export interface ButtonProps extends Omit<ComponentProps<'button'>, 'className' | 'style'> {
  /** One primary button per view; `danger` destroys something. */
  kind?: 'plain' | 'primary' | 'danger' | 'text'
  /** 44 high; `tall` (48) in sheets and forms, `pill` (36) in headers, `small` (32) beside a text. */
  size?: keyof typeof iconSizes
  icon?: IconName
  /** Shows that the press opens a choice. */
  chevron?: boolean
  /** Turns a spinner and takes no further press. */
  busy?: boolean
  wide?: boolean
}

export function Button({
  kind = 'plain',
  size = 'normal',
  icon,
  chevron,
  busy = false,
  wide,
  onClick,
  children,
  ...rest
}: ButtonProps) {
  const press = (event: MouseEvent<HTMLButtonElement>) => {
    if (busy) return event.preventDefault()
    if (kind === 'primary' || kind === 'danger') tellSameTrouble(event.currentTarget)
    onClick?.(event)
  }
  return (
    <button
      type="button"
      {...rest}
      className={styles.button}
      data-kind={kind}
      data-size={size}
      data-wide={wide || undefined}
      data-icon={icon !== undefined || undefined}
      data-once
      aria-busy={busy || undefined}
      aria-disabled={busy || undefined}
      onClick={press}
    >
      {busy ? (
        <Spinner size={icon ? iconSizes[size] : 12} />
      ) : (
        icon && <Icon name={icon} size={iconSizes[size]} full />
      )}
      {children}
      {chevron && <Icon name="chevronDown" size={14} />}
    </button>
  )
}

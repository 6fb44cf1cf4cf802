import type { MouseEventHandler, ReactNode } from 'react'
import { parseUrl } from '#shared/text/links.ts'
import { Icon } from '../Icon.tsx'
import styles from './links.module.css'

interface Props {
  href?: string
  children: ReactNode
  onClick?: MouseEventHandler<HTMLAnchorElement>
}

/** A link to the web inside a text. A written-out address shows its host alone. */
export function InlineLink({ href, children, onClick }: Props) {
  if (!href) return children
  const isAddress = typeof children === 'string' && /^https?:\/\//i.test(children)
  return (
    <a
      className={`im-link im-inline-link ${styles.inline}`}
      href={href}
      title={href}
      target="_blank"
      rel="noopener noreferrer"
      onClick={onClick}
    >
      <Icon name="globe" size={16} />
      {(isAddress && parseUrl(href)?.host) || children}
    </a>
  )
}

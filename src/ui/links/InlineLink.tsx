import type { MouseEventHandler, ReactNode } from 'react'
import { parseUrl } from '#shared/text/links.ts'
import { Icon } from '../icons/Icon.tsx'
import { linkClaim } from './linkClaim.ts'
import styles from './links.module.css'

interface Props {
  href?: string
  children: ReactNode
  /** What can be read of the children, when they are more than a text. */
  text?: string
  /** Without the sign that it leads to the web, as in a document. */
  plain?: boolean
  onClick?: MouseEventHandler<HTMLAnchorElement>
}

/** A link inside a text. A written-out address shows its host alone, and no text hides another host. */
export function InlineLink({ href, children, text, plain = false, onClick }: Props) {
  if (!href) return children
  const address = parseUrl(href, location.href)
  const isWeb = /^https?:$/.test(address?.protocol ?? '') && address?.origin !== location.origin
  const host = isWeb ? address!.host : ''
  const claim = host ? linkClaim(text ?? (typeof children === 'string' ? children : ''), host) : undefined
  return (
    <a
      className={`im-link im-inline-link ${isWeb && !plain ? styles.inline : ''}`}
      href={href}
      title={href}
      target="_blank"
      rel="noopener noreferrer"
      onClick={onClick}
    >
      {isWeb && !plain && <Icon name="globe" size={16} />}
      {claim === 'address' ? host : children}
      {claim === 'name' && ` (${host})`}
    </a>
  )
}

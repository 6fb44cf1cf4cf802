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
  /** Written by somebody who may want to deceive: the host is told whatever the words are. */
  tellsHost?: boolean
  onClick?: MouseEventHandler<HTMLAnchorElement>
}

/**
 * A link inside a text. A written-out address shows its host alone, and no text hides another host. A link by which
 * an iPhone installs an app tells from where.
 */
export function InlineLink({ href, children, text, plain = false, tellsHost = false, onClick }: Props) {
  if (!href) return children
  const address = parseUrl(href, location.href)
  const installs = address?.protocol === 'itms-services:'
  const target = installs ? parseUrl(address.searchParams.get('url') ?? '') : address
  const isWeb = /^https?:$/.test(target?.protocol ?? '') && (installs || target?.origin !== location.origin)
  const host = isWeb ? target!.host : ''
  const words = text ?? (typeof children === 'string' ? children : '')
  const written = parseUrl(words)?.href === address?.href ? words : href
  const claim = !host ? undefined : installs ? 'name' : linkClaim(words, host, !tellsHost)
  return (
    <a
      className={`im-link im-inline-link ${isWeb && !plain ? styles.inline : ''}`}
      href={href}
      title={href}
      data-written={claim === 'address' ? written : undefined}
      target="_blank"
      rel="noopener noreferrer"
      onClick={onClick}
    >
      {isWeb && !plain && <Icon name={installs ? 'download' : 'globe'} size={16} />}
      {claim === 'address' ? host : children}
      {claim === 'name' && <bdi> ({host})</bdi>}
    </a>
  )
}

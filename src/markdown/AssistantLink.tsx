import { type ReactNode, useContext } from 'react'
import { hostFileLink } from '#shared/files/hostFileLink.ts'
import { InlineLink } from '#ui/links/InlineLink.tsx'
import { HostDocumentContext } from './HostDocumentContext.ts'
import styles from './markdown.module.css'

/** A link of a reply, which may lead to a file on the conversation's computer. */
export function AssistantLink({ href, children }: { href?: string; children: ReactNode }) {
  const documents = useContext(HostDocumentContext)
  if (!href) return children
  const file = hostFileLink(href)
  if (file && !documents) return <span title={file.path}>{children}</span>
  if (file) {
    return (
      <button
        type="button"
        className={styles.fileLink}
        title={file.path}
        onClick={() => documents?.openDocument(file)}
      >
        {children}
      </button>
    )
  }
  if (/^https?:\/\//i.test(href)) return <InlineLink href={href}>{children}</InlineLink>
  return (
    <a href={href} target="_blank" rel="noreferrer">
      {children}
    </a>
  )
}

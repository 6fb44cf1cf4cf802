import { type ReactNode, useContext } from 'react'
import { hostFileLink } from '#shared/files/hostFileLink.ts'
import { InlineLink } from '#ui/links/InlineLink.tsx'
import { HostDocumentContext } from './HostDocumentContext.ts'
import styles from './markdown.module.css'

interface Props {
  href?: string
  /** What can be read of the children. */
  text: string
  children: ReactNode
}

/** A link of a reply, which may lead to a file on the conversation's computer. */
export function AssistantLink({ href, text, children }: Props) {
  const documents = useContext(HostDocumentContext)
  const file = href ? hostFileLink(href) : undefined
  if (!file) {
    return (
      <InlineLink href={href} text={text}>
        {children}
      </InlineLink>
    )
  }
  if (!documents) return <span title={file.path}>{children}</span>
  return (
    <button
      type="button"
      className={styles.fileLink}
      title={file.path}
      onClick={() => documents.openDocument(file)}
    >
      {children}
    </button>
  )
}

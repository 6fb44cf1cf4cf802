import { useState } from 'react'
import { parseUrl } from '#shared/text/links.ts'
import { Icon } from '../icons/Icon.tsx'
import { CopyLinkButton } from './CopyLinkButton.tsx'
import styles from './links.module.css'

interface Props {
  links: readonly string[]
  /** With it the list is folded up at first. */
  heading?: string
  copyLabel: string
  copiedLabel: string
  copy: (url: string) => Promise<boolean>
}

/** Nobody looks through more of them. */
const mostRows = 300

/** The web links of a text, one below the other. */
export function ReferenceList(props: Props) {
  const { links, heading } = props
  const [isOpen, setIsOpen] = useState(false)
  if (!links.length) return null
  if (!heading) return <Rows {...props} />
  return (
    <details
      className={styles.list}
      data-unquoted
      onToggle={({ currentTarget }) => setIsOpen(currentTarget.open)}
    >
      <summary>
        {countedHeading(heading, links.length)}
        <Icon name="chevronRight" size={14} />
      </summary>
      {isOpen && <Rows {...props} />}
    </details>
  )
}

const Rows = ({ links, ...copying }: Props) => (
  <ul data-unquoted data-reference-links>
    {links.slice(0, mostRows).map((url) => (
      <li key={url} className={styles.row}>
        <Icon name="globe" size={16} />
        <a className={styles.address} href={url} target="_blank" rel="noopener noreferrer">
          <Address url={url} />
        </a>
        <CopyLinkButton url={url} {...copying} />
      </li>
    ))}
  </ul>
)

/** Where a link leads as the browser reads it, and not as it was written to look. */
function Address({ url }: { url: string }) {
  const { host, pathname = '', search = '', hash = '' } = parseUrl(url) ?? {}
  const path = pathname + search + hash
  return (
    <>
      <b>{host ?? url}</b>
      {path !== '/' && <span> {path}</span>}
    </>
  )
}

export function countedHeading(heading: string, count: number) {
  if (heading.startsWith('参考')) return `${count} 个参考链接`
  const words = heading.replace(/[:：]$/, '')
  return `${count} ${count === 1 ? words.replace(/s$/, '') : words.replace(/link$/, 'links')}`
}

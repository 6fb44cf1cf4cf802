import { useContext, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { parseAbsolutePath } from '#shared/files/hostFileLink.ts'
import { lastSegment } from '#shared/files/paths.ts'
import { parseUrl } from '#shared/text/links.ts'
import { Icon } from '#ui/Icon.tsx'
import styles from './markdown.module.css'
import { RelayAddressContext } from './RelayAddressContext.ts'

interface Props {
  url: string
  alt: string
}

/**
 * A picture of a reply. What a page or a mail has talked the assistant into could tell secrets by the mere address of
 * a picture, so only those of the relay are fetched without being asked for.
 */
export function ReplyPicture({ url, alt }: Props) {
  const relay = useContext(RelayAddressContext)
  const [isWanted, setIsWanted] = useState(false)
  const tr = useTr()
  if (!url || parseAbsolutePath(url)) {
    return (
      <span className={styles.pictureName} title={url || undefined}>
        <Icon name="image" size={16} /> {alt || lastSegment(url)}
      </span>
    )
  }
  const address = parseUrl(url, location.href)
  if (!address) return alt
  if (isWanted || [location.origin, parseUrl(relay)?.origin].includes(address.origin)) {
    return <img src={url} alt={alt} loading="lazy" referrerPolicy="no-referrer" />
  }
  return (
    <button
      type="button"
      className={styles.picture}
      title={url}
      aria-label={`${tr('查看图片')} · ${address.host}`}
      onClick={(event) => {
        // The picture may stand for a link.
        event.preventDefault()
        setIsWanted(true)
      }}
    >
      <Icon name="image" size={18} full />
      <span>{address.host}</span>
    </button>
  )
}

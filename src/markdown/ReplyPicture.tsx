import { useContext, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { parseAbsolutePath } from '#shared/files/hostFileLink.ts'
import { lastSegment } from '#shared/files/paths.ts'
import { parseUrl } from '#shared/text/links.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { ForeignPicture } from './ForeignPicture.tsx'
import styles from './markdown.module.css'
import { isOwnPicture, RelayAddressContext } from './RelayAddressContext.ts'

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
  const [brokenUrl, setBrokenUrl] = useState<string>()
  const tr = useTr()
  const address = url && !parseAbsolutePath(url) ? parseUrl(url, location.href) : undefined
  if (!address || brokenUrl === url) {
    return (
      <span className={styles.pictureName} title={url || undefined}>
        <Icon name="image" size={16} />
        {alt || lastSegment(url)}
      </span>
    )
  }
  if (isOwnPicture(address, relay))
    return <GivenPicture src={url} alt={alt} loading="lazy" onError={() => setBrokenUrl(url)} />
  if (isWanted) return <ForeignPicture url={address.href} alt={alt} />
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

/*
 * Draws the quote above a private message, as a name with lines of text and, for media, a
 * thumbnail. A quote without media ends early with its text alone. Otherwise the picture is shown
 * once it has a URL, and until then an icon for its kind.
 */
import { useTr } from '#i18n/locale.ts'
import type { PictureLoader } from '#media/cards/PictureLoader.ts'
import { useLoadedPicture } from '#media/cards/useLoadedPicture.ts'
import type { ChatQuote } from '#shared/transcript/forwards/chatRecords.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { QuoteLines } from './QuoteLines.tsx'
import styles from './quotes.module.css'
import { quotedKinds, repeatsMedia } from './repeatsMedia.ts'

interface Props {
  quote: ChatQuote
  /** Finds a quoted picture. */
  pictureOf?: ((fileId: string, name: string) => PictureLoader) | undefined
}

const icons = { image: 'image', video: 'video', file: 'file' } as const

/** What a message quotes that came to the assistant out of a private chat. */
export function PrivateQuoteBar({ quote: { sender, text, media }, pictureOf }: Props) {
  const tr = useTr()
  const { kind, fileId, name = '' } = media ?? {}
  // Only an image with a file id gets a loader, and only if the caller passed pictureOf; in other
  // cases the icon stays.
  const picture = kind === 'image' && fileId ? pictureOf?.(fileId, name) : undefined
  // Called even without a picture, ahead of the early return, because hooks must run in the same
  // order on every render.
  const { url, broken } = useLoadedPicture(picture, true)
  const who = `${tr('引用')} · ${sender}`
  if (!media) {
    return (
      <QuoteLines name={who}>
        <span>{text}</span>
      </QuoteLines>
    )
  }
  // The kind and name come first; the quoted text follows only if repeatsMedia doesn't find it
  // saying the same again.
  return (
    <QuoteLines
      name={who}
      thumb={
        <span className={styles.thumb}>
          {url ? (
            <GivenPicture src={url} alt="" onError={broken} />
          ) : (
            <Icon name={icons[media.kind]} size={18} full />
          )}
        </span>
      }
    >
      <span>{`${tr(quotedKinds[media.kind])} ${name}`}</span>
      {!repeatsMedia(text, media) && <span>{text}</span>}
    </QuoteLines>
  )
}

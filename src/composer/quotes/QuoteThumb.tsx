import { useRef } from 'react'
import type { SignedIn } from '#files/relay/chatFiles.ts'
import { voiceWaveBars } from '#media/audio/messages/voiceWaves.ts'
import { chatPicture } from '#media/cards/chatPictures.ts'
import { useLoadedPicture } from '#media/cards/useLoadedPicture.ts'
import { fileBadgeOf } from '#shared/files/fileBadge.ts'
import type { MediaPreviewShape } from '#shared/media/mediaPreviewShape.ts'
import { formatClock } from '#shared/text/clockText.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { useSeenOnce } from '#ui/scroll/useSeenOnce.ts'
import styles from './quotes.module.css'

interface Props {
  ctl: SignedIn
  card: MediaPreviewShape
}

const voiceWaveBarCount = 7

/** How long it lasts; nothing for less than a second. */
export const durationLabel = (ms = 0) => (ms >= 1000 ? formatClock(ms) : '')

/** Quoted media in little. */
export function QuoteThumb({ ctl, card }: Props) {
  const { shape, name, seed = '' } = card
  if (shape === 'voice') {
    return (
      <span className={`${styles.thumb} ${styles.wave}`} aria-hidden="true">
        {voiceWaveBars(seed, voiceWaveBarCount).map((level, bar) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
          <i key={bar} style={{ height: Math.round(4 + level * 15) }} />
        ))}
      </span>
    )
  }
  if (shape === 'file') {
    const { label, color } = fileBadgeOf(name)
    return (
      <span className={`${styles.thumb} ${styles.badge}`} style={{ backgroundColor: color }}>
        {label}
      </span>
    )
  }
  return <QuoteShotThumb ctl={ctl} card={card} />
}

/** Of a picture or a video; it is fetched when it first comes into sight. */
function QuoteShotThumb({ ctl, card: { shape, thumbId, name, durationMs } }: Props) {
  const element = useRef<HTMLSpanElement>(null)
  const seen = useSeenOnce(element)
  const { url, broken } = useLoadedPicture(thumbId ? chatPicture(ctl, thumbId, name) : undefined, seen)
  const isVideo = shape === 'video'
  return (
    <span ref={element} className={styles.thumb}>
      {url && <GivenPicture src={url} alt="" onError={broken} />}
      {isVideo && (
        <span className={styles.length}>
          <Icon name="play" size={8} full />
          {durationLabel(durationMs)}
        </span>
      )}
    </span>
  )
}

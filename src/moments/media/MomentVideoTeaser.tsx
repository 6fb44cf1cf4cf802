import { useContext, useEffect, useRef, useState } from 'react'
import { videoStreamUrl } from '#files/relay/chatFiles.ts'
import { useTr } from '#i18n/locale.ts'
import { formatMediaDuration } from '#shared/text/playTime.ts'
import { useLongPress } from '#ui/gestures/useLongPress.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Menu } from '#ui/kit/Menu.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { useStillWanted } from '#ui/layers/useStillWanted.ts'
import { useStore } from '#ui/useStore.ts'
import { useMomentsHost, useViewing } from '../MomentsHost.ts'
import type { MomentImage } from '../records/moment.ts'
import { MomentImageTile } from './MomentImageTile.tsx'
import styles from './media.module.css'

const seenShare = 0.6
const teaserSeconds = 3
const holdMs = 450

/** The video of a post. Its first seconds play without sound while it is in sight. */
export function MomentVideoTeaser({ image }: { image: MomentImage }) {
  const tr = useTr()
  const viewing = useViewing()
  const beginWish = useStillWanted()
  const isLoading = useStore(viewing, ({ loading }) => loading === image.file)
  const place = useRef<HTMLButtonElement>(null)
  const [anchor, setAnchor] = useState<Element>()
  const { hasPlayed, isPlaying, url, ...events } = useTeaser(place, image.file)
  const hold = useLongPress(() => setAnchor(place.current ?? undefined), holdMs)
  const { durationMs = 0 } = image.video ?? {}
  return (
    <>
      <button
        ref={place}
        type="button"
        className={styles.video}
        aria-label={tr('播放视频')}
        onClick={() => void viewing.openVideo(image, beginWish())}
        {...hold}
      >
        <MomentImageTile image={image} />
        {url && (
          <video src={url} muted playsInline preload="auto" data-shown={hasPlayed || undefined} {...events} />
        )}
        {isLoading ? (
          <span className={styles.play}>
            <Spinner size={20} />
          </span>
        ) : (
          !isPlaying && <PlayMark />
        )}
        {durationMs > 0 && <b className={styles.length}>{formatMediaDuration(durationMs)}</b>}
      </button>
      {anchor && (
        <Menu
          label={tr('播放视频')}
          anchor={anchor}
          close={() => setAnchor(undefined)}
          items={[
            {
              icon: 'speakerOff',
              label: tr('静音播放'),
              onSelect: () => void viewing.openVideo(image, beginWish(), true),
            },
          ]}
        />
      )}
    </>
  )
}

export const PlayMark = ({ small }: { small?: boolean }) => (
  <span className={styles.play} data-small={small || undefined}>
    <Icon name="play" size={small ? 10 : 20} full />
  </span>
)

/** Plays the beginning of a video each time that it comes into sight. Its address is asked for once. */
function useTeaser(place: React.RefObject<HTMLElement | null>, file: string) {
  const { ctl } = useMomentsHost()
  const isPaneShown = useContext(PaneActiveContext)
  const [isSeen, setIsSeen] = useState(false)
  const [url, setUrl] = useState<string>()
  const [isPlaying, setIsPlaying] = useState(false)
  const [hasPlayed, setHasPlayed] = useState(false)
  const isAsked = useRef(false)
  useEffect(() => {
    if (!isPaneShown || !place.current) return setIsSeen(false)
    const sight = new IntersectionObserver(
      (entries) => setIsSeen((entries.at(-1)?.intersectionRatio ?? 0) >= seenShare),
      { threshold: seenShare },
    )
    sight.observe(place.current)
    return () => sight.disconnect()
  }, [isPaneShown, place])
  useEffect(() => {
    if (!isSeen || isAsked.current) return
    isAsked.current = true
    videoStreamUrl(ctl, file).then(setUrl, () => {})
  }, [ctl, file, isSeen])
  useEffect(() => {
    const video = place.current?.querySelector('video')
    if (!video || !isSeen) return
    video.currentTime = 0
    video.play().catch(() => {})
    return () => video.pause()
  }, [isSeen, url, place])
  return {
    url,
    isPlaying,
    hasPlayed,
    onPlaying: () => {
      setIsPlaying(true)
      setHasPlayed(true)
    },
    onPause: () => setIsPlaying(false),
    onError: () => setUrl(undefined),
    onTimeUpdate: ({ currentTarget: video }: { currentTarget: HTMLVideoElement }) => {
      if (video.currentTime >= teaserSeconds) video.pause()
    },
  }
}

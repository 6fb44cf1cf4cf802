import { useEffect, useState } from 'react'
import type { MediaSize } from './mediaBox.ts'
import type { PictureLoader } from './PictureLoader.ts'
import { useLoadedPicture } from './useLoadedPicture.ts'

export interface VideoMeta extends Partial<MediaSize> {
  durationMs?: number
}

/** A picture taken out of a video, with what it has told about that. */
interface MadePoster {
  url: string
  meta: VideoMeta
}

export interface PosterMaker {
  key: string
  known?: () => MadePoster | undefined
  load: () => Promise<MadePoster | undefined>
  /** Drops one that shows nothing. */
  forget: () => void
}

/** The picture of a video: the one that came with it, else one that is taken out of the video. */
export function useVideoPoster(
  sent: PictureLoader | undefined,
  maker: PosterMaker | undefined,
  seen: boolean,
) {
  const poster = useLoadedPicture(sent, seen)
  const begin = () => ({ key: maker?.key, made: maker?.known?.(), isBroken: false })
  const [kept, setMade] = useState(begin)
  const { isBroken, made } = kept.key === maker?.key ? kept : begin()
  // Another one out of the same video would show as little.
  const wanted = seen && maker !== undefined && !made && !isBroken && (!sent || poster.failed)

  useEffect(() => {
    if (!wanted) return
    let current = true
    maker.load().then(
      (loaded) => {
        if (current) setMade({ key: maker.key, made: loaded, isBroken: false })
      },
      () => {},
    )
    return () => {
      current = false
    }
  }, [maker?.key, wanted])

  const broken = () => {
    if (poster.url) return poster.broken()
    maker?.forget()
    setMade({ key: maker?.key, made: undefined, isBroken: true })
  }
  return { url: poster.url ?? made?.url, meta: made?.meta, broken }
}

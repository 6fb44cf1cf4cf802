import type { ComponentProps, SyntheticEvent } from 'react'
import { mostPixels } from '#shared/media/pixelCount.ts'

const isGiant = ({ naturalWidth, naturalHeight }: HTMLImageElement) =>
  naturalWidth * naturalHeight > mostPixels

/** One that the browser has shown before is there at once, so that rows come back without a flicker. */
function showKnown(picture: HTMLImageElement | null) {
  if (picture?.complete && picture.naturalWidth > 0 && !isGiant(picture)) picture.style.visibility = ''
}

interface Props extends Omit<ComponentProps<'img'>, 'ref'> {
  src: string
  alt: string
  /** It can't be drawn, or mustn't be. */
  onError?: () => void
}

/**
 * A picture that somebody else has made or named. Browsers unpack only what they paint, so it stays out of sight until
 * its size is known; one that is too large counts as broken.
 */
export function GivenPicture({ src, alt, style, onLoad, onError, ...others }: Props) {
  /** In its place stands what it shows, in words. */
  const fail = ({ currentTarget }: SyntheticEvent<HTMLImageElement>) => {
    currentTarget.style.visibility = ''
    onError?.()
  }
  const measure = (event: SyntheticEvent<HTMLImageElement>) => {
    const picture = event.currentTarget
    if (isGiant(picture)) {
      picture.removeAttribute('src')
      return fail(event)
    }
    picture.style.visibility = ''
    onLoad?.(event)
  }
  return (
    // biome-ignore lint/plugin: this is the element that all others use.
    <img
      key={src}
      ref={showKnown}
      decoding="async"
      draggable={false}
      {...others}
      src={src}
      alt={alt}
      style={{ ...style, visibility: 'hidden' }}
      onLoad={measure}
      onError={fail}
    />
  )
}

import type { ComponentProps, SyntheticEvent } from 'react'

/** More would take gigabytes to draw, however small the file is. */
const mostPixels = 50_000_000

interface Props extends ComponentProps<'img'> {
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
  const measure = (event: SyntheticEvent<HTMLImageElement>) => {
    const picture = event.currentTarget
    if (picture.naturalWidth * picture.naturalHeight > mostPixels) {
      picture.removeAttribute('src')
      return onError?.()
    }
    picture.style.visibility = ''
    onLoad?.(event)
  }
  return (
    // biome-ignore lint/plugin: this is the element that all others use.
    <img
      key={src}
      decoding="async"
      draggable={false}
      {...others}
      src={src}
      alt={alt}
      style={{ ...style, visibility: 'hidden' }}
      onLoad={measure}
      onError={() => onError?.()}
    />
  )
}

import { type SyntheticEvent, useContext, useState } from 'react'
import { flushSync } from 'react-dom'
import { useTr } from '#i18n/locale.ts'
import { mostPixels } from '#shared/media/pixelCount.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { StageContext } from '../frame/StageContext.ts'
import type { Size } from '../gestures/zoom.ts'
import { fittedSize, isLongImage, longImageSize } from '../longImages/longImages.ts'
import { imageNaturalSizeCache } from '../longImages/naturalSizes.ts'
import styles from './Picture.module.css'
import { useSlices } from './useSlices.ts'
import { useSteadySource } from './useSteadySource.ts'
import { Zoomable } from './Zoomable.tsx'

interface Props {
  /** Empty while the picture is still on its way. */
  src: string | undefined
  mediaType: string
  current: boolean
  /** It can't be had. */
  failed?: boolean
  /** Shows even a long picture as a whole. */
  whole?: boolean
  onBroken?: () => void
}

export function Picture({ src: wanted, failed, ...props }: Props) {
  const src = useSteadySource(wanted)
  if (src) return <LoadedPicture src={src} {...props} />
  return failed ? <Broken /> : <Waiting />
}

const Waiting = () => (
  <div className={styles.waiting}>
    <Spinner size={28} />
  </div>
)

function Broken() {
  const tr = useTr()
  return (
    <div className={styles.waiting} role="img" aria-label={tr('读取图片失败')}>
      <Icon name="imageBroken" size={36} full />
      <span>{tr('读取图片失败')}</span>
    </div>
  )
}

/** A picture that the browser has shown before tells its size at once: it is there with the viewer's first frame. */
function sizeOfShown(src: string): Size | undefined {
  const image = new Image()
  image.src = src
  const { complete, naturalWidth: width, naturalHeight: height } = image
  return complete && width && height && width * height <= mostPixels ? { width, height } : undefined
}

type State = { src: string; size?: Size; broken?: boolean }

function LoadedPicture({ src, mediaType, current, whole = false, onBroken }: Props & { src: string }) {
  const tr = useTr()
  const { size: stage } = useContext(StageContext)!
  const [state, setState] = useState<State>(() => ({
    src,
    size: imageNaturalSizeCache.read(src) ?? sizeOfShown(src),
  }))
  const { size: natural, broken } = state.src === src ? state : { ...state, broken: false }
  const long =
    !whole && natural !== undefined && isLongImage(natural.width, natural.height, stage.width, stage.height)
  const size = natural && (long ? longImageSize(natural, stage) : fittedSize(natural, stage))
  const slices = useSlices(src, mediaType, natural, long && current)

  const failed = () => {
    setState({ src, broken: true })
    onBroken?.()
  }
  const loaded = ({ currentTarget: image }: SyntheticEvent<HTMLImageElement>) => {
    const { naturalWidth: width, naturalHeight: height } = image
    if (!whole && width * height > mostPixels) return failed()
    // Some drawings have no size of their own.
    const size = width && height ? { width, height } : stage
    imageNaturalSizeCache.record(src, { width, height })
    flushSync(() => setState({ src, size }))
  }

  if (broken) return <Broken />
  return (
    <>
      {!natural && <Waiting />}
      <Zoomable size={size} long={long} current={current}>
        {slices ? (
          slices.parts.map(({ y, h, url }) => (
            // biome-ignore lint/plugin: a band of a picture that was measured.
            <img
              key={url}
              className={styles.slice}
              style={{ top: `${(100 * y) / slices.h}%`, height: `${(100 * h) / slices.h}%` }}
              src={url}
              alt=""
              draggable={false}
            />
          ))
        ) : (
          // biome-ignore lint/plugin: it is measured here, and a sharper one takes its place without a gap.
          <img
            className={styles.picture}
            data-known={natural !== undefined || undefined}
            src={src}
            alt={tr('图片')}
            draggable={false}
            onLoad={loaded}
            onError={failed}
          />
        )}
      </Zoomable>
    </>
  )
}

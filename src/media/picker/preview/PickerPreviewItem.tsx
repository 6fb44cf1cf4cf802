import { useContext, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { formatMediaDuration } from '#shared/text/playTime.ts'
import { Icon } from '#ui/Icon.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { StageContext } from '../../viewer/frame/StageContext.ts'
import { fittedSize } from '../../viewer/longImages/longImages.ts'
import waiting from '../../viewer/picture/Picture.module.css'
import { Zoomable } from '../../viewer/picture/Zoomable.tsx'
import { gridMetrics } from '../grid/gridMath.ts'
import { previewPixels, thumbPixels } from '../library/mediaUrls.ts'
import { usePicker } from '../screen/PickerContext.ts'
import type { ListedItem, PreviewTarget } from '../screen/preview.ts'
import { keepMouse } from './keepMouse.ts'
import styles from './PickerPreviewItem.module.css'
import { PreviewVideo } from './PreviewVideo.tsx'
import { useListedItem } from './useListedItem.ts'
import { useSharperPicture } from './useSharperPicture.ts'
import { useZoomReached } from './useZoomReached.ts'

interface Props {
  target: PreviewTarget
  index: number
  current: boolean
}

export function PickerPreviewItem({ target, index, current }: Props) {
  const listed = useListedItem(target, index)
  if (listed) return <ShownItem key={listed.item.id} listed={listed} current={current} />
  return (
    <div className={waiting.waiting}>
      <Spinner size={28} />
    </div>
  )
}

/** At once as its thumbnail, then as sharp as it is enlarged. */
function ShownItem({ listed: { item, session }, current }: { listed: ListedItem; current: boolean }) {
  const tr = useTr()
  const picker = usePicker()
  const { size: stage } = useContext(StageContext)!
  const zoom = useZoomReached(current && item.kind === 'image')
  const [playing, setPlaying] = useState(false)
  const [failed, setFailed] = useState(false)
  const side = Math.max(innerWidth, innerHeight)
  const small = picker.urlOf(item, 't', thumbPixels(gridMetrics(innerWidth).cell, devicePixelRatio), session)
  const large = picker.urlOf(item, 'p', previewPixels(side, devicePixelRatio, zoom), session)
  const { src, size = { width: item.w ?? 0, height: item.h ?? 0 } } = useSharperPicture(small, large)
  const original = picker.urlOf(item, 'o', undefined, session)
  const isKnown = size.width > 0 && size.height > 0

  return (
    <>
      <Zoomable size={isKnown ? fittedSize(size, stage) : undefined} current={current}>
        {src && (
          <img
            className={styles.picture}
            data-known={isKnown || undefined}
            src={src}
            alt={tr('图片')}
            draggable={false}
          />
        )}
      </Zoomable>
      {item.kind === 'video' &&
        (playing && current ? (
          <PreviewVideo
            src={original}
            poster={src}
            onError={() => {
              setPlaying(false)
              setFailed(true)
            }}
          />
        ) : (
          <div className={styles.video}>
            <button
              ref={keepMouse}
              type="button"
              className={styles.play}
              aria-label={tr('播放')}
              onClick={() => setPlaying(original !== '')}
            >
              <Icon name="play" size={24} full />
            </button>
            <span className={styles.duration}>{formatMediaDuration(item.durationMs ?? 0)}</span>
            {failed && (
              <p role="alert" className={styles.note}>
                {tr('这段视频暂时不能在这里预览,可以直接选中发送')}
              </p>
            )}
          </div>
        ))}
    </>
  )
}

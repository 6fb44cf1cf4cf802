/*
 * Draws one page of the preview: a spinner until the listing has the item, then its thumbnail, and
 * over time a sharper picture. The zoom reached on the current page decides which sizes are asked
 * for, and `useSharperPicture` chooses between the small and the large address. A video uses that
 * picture as its poster and gets a player on top.
 */
import { useContext } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { StageContext } from '../../viewer/frame/StageContext.ts'
import { fittedSize } from '../../viewer/longImages/longImages.ts'
import waiting from '../../viewer/picture/Picture.module.css'
import { Zoomable } from '../../viewer/picture/Zoomable.tsx'
import { usePicker } from '../screen/PickerContext.ts'
import type { ListedItem, PreviewTarget } from '../screen/preview.ts'
import styles from './PickerPreviewItem.module.css'
import { PreviewVideo } from './PreviewVideo.tsx'
import { useListedItem } from './useListedItem.ts'
import { useSharperPicture } from './useSharperPicture.ts'
import { useZoomReached } from './useZoomReached.ts'

interface Props {
  target: PreviewTarget
  index: number
  current: boolean
  /** A video begins to play. */
  onPlay: () => void
}

export function PickerPreviewItem({ target, index, ...shown }: Props) {
  const listed = useListedItem(target, index)
  // The key gives each item a fresh component, so zoom and loading state don't carry over when
  // another item takes this position.
  if (listed) return <ShownItem key={listed.item.id} listed={listed} {...shown} />
  return (
    <div className={waiting.waiting}>
      <Spinner size={28} />
    </div>
  )
}

interface ShownProps {
  listed: ListedItem
  current: boolean
  onPlay: () => void
}

/** At once as its thumbnail, then as sharp as it is enlarged. */
function ShownItem({ listed: { item, session }, current, onPlay }: ShownProps) {
  const tr = useTr()
  const picker = usePicker()
  // Has to be rendered inside a provider of `StageContext`; without one this fails.
  const { size: stage } = useContext(StageContext)!
  const isVideo = item.kind === 'video'
  // Neighbouring pages and videos pass `false`, so enlarging them doesn't ask for larger pictures.
  const { thumb, preview } = picker.sizes(useZoomReached(current && !isVideo))
  const small = picker.urlOf(item, 't', thumb, session)
  const large = picker.urlOf(item, 'p', preview, session)
  // Until a picture reports its size, the listed one stands in. If that is missing too, it is 0 by
  // 0 and `shown` stays undefined.
  const { src, broken, size = { width: item.w ?? 0, height: item.h ?? 0 } } = useSharperPicture(small, large)
  const shown = size.width > 0 && size.height > 0 ? fittedSize(size, stage) : undefined

  // The player's key changes with `current`, so turning to or away from a video mounts it anew and
  // playback doesn't go on out of sight.
  return (
    <>
      <Zoomable size={shown} current={current}>
        {!broken && (
          // biome-ignore lint/plugin: the phone's library makes it as large as the screen.
          <img
            className={styles.picture}
            data-known={shown !== undefined || undefined}
            src={src}
            alt={tr('图片')}
            draggable={false}
          />
        )}
      </Zoomable>
      {broken && !isVideo && (
        <div className={waiting.waiting}>
          <Icon name="imageBroken" size={36} full />
          {tr('读不出')}
        </div>
      )}
      {isVideo && (
        <PreviewVideo
          key={String(current)}
          src={picker.urlOf(item, 'o', undefined, session)}
          poster={src}
          durationMs={item.durationMs ?? 0}
          size={shown ?? stage}
          onPlay={onPlay}
        />
      )}
    </>
  )
}

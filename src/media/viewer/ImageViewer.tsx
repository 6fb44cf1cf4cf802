import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { OverPage } from '#ui/layers/OverPage.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { useDuoDisplayMode } from '#ui/screen/duoDisplay.ts'
import { useStore } from '#ui/useStore.ts'
import controls from './controls/controls.module.css'
import { ImageFoot } from './controls/ImageFoot.tsx'
import { ImageSheet } from './controls/ImageSheet.tsx'
import { Outcomes } from './controls/Outcomes.ts'
import { ViewerFrame } from './frame/ViewerFrame.tsx'
import { type PictureSource, savePicture, sharePicture } from './picture/keepPicture.ts'
import { Picture } from './picture/Picture.tsx'
import { type DraftSource, useDraftPicture } from './picture/useDraftPicture.ts'

export interface ImageViewerProps {
  /** Empty while the picture is still being fetched. */
  src: string
  /** It can't be fetched. */
  failed?: boolean
  mediaType: string
  /** A picture that isn't sent yet, read in full. */
  draft?: { source: DraftSource }
  onClose: () => void
  /** Where it stands in a set. */
  page?: { index: number; count: number }
  /** Called with 1 for the next picture and -1 for the one before. */
  onPage?: (step: -1 | 1) => void
  srcAt?: (index: number) => string | undefined
  onForward?: () => void
  onReport?: () => void
  /** Whether there are pictures before the first one of the set. */
  hasOlder?: boolean
  onLoadOlder?: () => void
  olderLoading?: boolean
  olderError?: string
  /** Tells pictures apart where their numbers change. */
  imageKey?: string | number
  /** The picture in full quality, for saving and sharing. */
  original?: () => Promise<PictureSource | undefined>
  /** Saves in place of the viewer. */
  onSave?: () => void
  /** Fills both halves of a phone that unfolds. */
  duoImFullscreen?: boolean
}

const noPage = { index: 0, count: 1 }

function ImageViewer(props: ImageViewerProps) {
  const { src, mediaType, draft, onClose, page, onPage, srcAt, imageKey, original, onSave } = props
  const { hasOlder = false, onLoadOlder, olderLoading = false, olderError, duoImFullscreen = false } = props
  const tr = useTr()
  const choosing = useOver()
  const [outcomes] = useState(() => new Outcomes(systemClock, showToast))
  const { saving, sharing, note } = useStore(outcomes)
  const { picture, error, broken } = useDraftPicture(draft?.source, mediaType)
  const unfolded = useDuoDisplayMode() !== undefined && duoImFullscreen
  useEffect(() => outcomes.close, [outcomes])

  const { index, count } = page ?? noPage
  const sent = { src: src || srcAt?.(index) || '', mediaType }
  const shown = draft ? (picture ?? (error ? sent : undefined)) : sent
  const canKeep = Boolean(shown?.src || original)
  const find = async () => (await original?.()) ?? shown!
  const share = () => void outcomes.run('sharing', async () => sharePicture(await find()), tr('分享失败：'))
  const save = () => {
    if (onSave) onSave()
    else void outcomes.run('saving', async () => savePicture(await find()), tr('保存失败：'))
  }
  const atStart = index === 0 && hasOlder
  const older = atStart ? () => void (olderLoading || onLoadOlder?.()) : undefined

  return (
    <ViewerFrame
      label={tr('预览')}
      onClose={onClose}
      page={{ key: imageKey ?? index, index }}
      pages={page && onPage && { next: index < count - 1, previous: index > 0, older, turn: onPage }}
      pane={(step) =>
        step === 0 ? (
          <Picture
            {...sent}
            {...shown}
            src={shown?.src}
            current
            failed={props.failed}
            whole={!!draft}
            onBroken={picture && broken}
          />
        ) : (
          <Picture src={srcAt?.(index + step)} mediaType="" current={false} />
        )
      }
      presses={{ hold: () => choosing.open(true) }}
      raised={!!draft}
      wide={unfolded}
    >
      <ImageFoot
        page={page}
        hasOlder={hasOlder}
        older={older && { load: older, loading: olderLoading, error: olderError }}
        share={{ busy: sharing, disabled: !canKeep, onClick: share }}
        save={{ busy: saving, disabled: !canKeep && !onSave, onClick: save }}
        onClose={onClose}
      />
      <p role="status" className={controls.note}>
        {note || olderError || error}
      </p>
      <Opened over={choosing}>
        {(_, close) => (
          <ImageSheet
            close={close}
            onSave={canKeep || onSave ? save : undefined}
            isSaving={saving}
            onForward={props.onForward}
            onReport={props.onReport}
          />
        )}
      </Opened>
    </ViewerFrame>
  )
}

/** A picture on the whole screen, over everything, while the pane around the caller is the one shown. */
export const ImageViewerPortal = (props: ImageViewerProps) => (
  <OverPage>
    <ImageViewer {...props} />
  </OverPage>
)

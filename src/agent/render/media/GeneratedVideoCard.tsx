/*
 * Shows a generated video as a card and fetches it from the computer only at a tap, unless an
 * address was given with it. Fetching sets the local copy, which becomes the source of the
 * preview, the inline player and the full-screen viewer alike. Saving works from the same copy or,
 * without one, from the address. Both report their failures through one FileTrouble, whose text
 * stands at the bottom of the card. The copy is released when it is replaced or the card goes, but
 * not before a running save has ended.
 */
import { useContext, useEffect, useRef, useState } from 'react'
import type { CachedHostFile } from '#files/computer/readHostFileToCache.ts'
import { downloads } from '#files/phone/Downloads.ts'
import { FileTrouble } from '#files/phone/FileTrouble.ts'
import { isToastedSaveError } from '#files/phone/photoSaveError.ts'
import { showSaveToastText } from '#files/phone/saveToast.ts'
import { saveToDevice } from '#files/phone/saveToDevice.ts'
import { useDownload } from '#files/phone/useDownload.ts'
import { useTr } from '#i18n/locale.ts'
import { HostDocumentContext } from '#markdown/HostDocumentContext.ts'
import { claimAudioPlayer } from '#media/audio/player/currentAudio.ts'
import { VideoViewerPortal } from '#media/viewer/video/FullscreenVideoViewer.tsx'
import { errorMessage } from '#relay/errors.ts'
import { isAbortError } from '#shared/aborted.ts'
import { lastSegment } from '#shared/files/paths.ts'
import { mediaSourceItem } from '#shared/media/mediaItems.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useStillWanted } from '#ui/layers/useStillWanted.ts'
import { useDuoDisplayMode } from '#ui/screen/duoDisplay.ts'
import { useStore } from '#ui/useStore.ts'
import { AiReportContext, ForwardContext, HostVideoSourceContext } from '../contexts.ts'
import { generatedVideoFile } from './generatedVideoFile.ts'
import styles from './mediaCards.module.css'
import { ReportButton } from './ReportButton.tsx'

interface Props {
  /** On the computer. */
  path?: string
  /**
   * Used as long as nothing has been fetched; the fetched copy takes its place.
   */
  url?: string
  name?: string
  /** The tool has failed: there is nothing to keep. */
  error?: boolean
}

/** A video that a tool has made. It is brought from the computer when somebody wants to see it. */
export function GeneratedVideoCard({ path, url, name, error = false }: Props) {
  const tr = useTr()
  const bring = useContext(HostVideoSourceContext)
  const files = useContext(HostDocumentContext)
  const report = useContext(AiReportContext)
  const forward = useContext(ForwardContext)
  const isUnfolding = useDuoDisplayMode() !== undefined
  const [video, setVideo] = useState<CachedHostFile>()
  // Undefined means that no transfer runs. Zero is a transfer that has just begun, so test against
  // undefined and not for truth.
  const [percent, setPercent] = useState<number>()
  const [isOpen, setIsOpen] = useState(false)
  const beginWish = useStillWanted()
  // The initializer makes one object that lasts as long as the card, so that the subscription
  // below stays with it.
  const [trouble] = useState(() => new FileTrouble())
  const { text: problem } = useStore(trouble)
  const leaving = useRef<AbortController>(undefined)
  // The controller is made in the effect and not during render, so that an effect that is run
  // anew, as in React's strict mode, gets one that isn't aborted yet.
  useEffect(() => {
    const left = new AbortController()
    leaving.current = left
    return () => left.abort()
  }, [])
  // A ref, because the clean-up below must find the save that runs at that moment, not the one
  // known when the effect was set up. With no save it resolves at once and the copy is released
  // directly.
  const saving = useRef<Promise<unknown>>(undefined)
  // What is being saved lies there until it has been.
  useEffect(() => () => void Promise.resolve(saving.current).then(video?.release), [video])

  const src = video?.url ?? url
  // The checks use || so that an empty name also falls through to the path, and at last to the
  // fixed name.
  const shownName = name || lastSegment(path ?? '') || 'generated-video.mp4'
  // The same key goes to downloads.bring and to useDownload, which is how the button learns that a
  // save is running.
  const key = (path && files?.keyOf(path)) ?? src ?? ''
  const isSaving = useDownload(key) !== undefined
  const load = async () => {
    // A second tap during a transfer ends here, also at 0 percent.
    if (!path || !bring || percent !== undefined) return
    const { signal } = leaving.current!
    // Taken before the wait begins, so that it can tell afterwards whether the wish still holds.
    const isStillWanted = beginWish()
    trouble.tell(undefined, shownName)
    setPercent(0)
    try {
      setVideo(await bring(path, setPercent, signal))
      // Only the unfolding display opens the viewer by itself, and only if that is still wanted;
      // elsewhere the inline player appears as soon as the source is set.
      setIsOpen(isUnfolding && isStillWanted())
    } catch (failure) {
      // An abort comes from leaving the card, so there is nothing to tell.
      if (!isAbortError(failure)) trouble.tell(tr(errorMessage(failure)), shownName)
    }
    // Reached after success and failure alike, as the catch above swallows the error. Without it
    // the button would stay disabled after a failure.
    setPercent(undefined)
  }
  const save = () => {
    if (!src || isSaving) return
    const { fileName: name, mediaType } = generatedVideoFile(shownName, video?.mediaType)
    // What is kept is the promise after its catch, so a failed save also resolves and the release
    // that waits for it still happens.
    saving.current = downloads
      .bring({ key, name }, (_, signal) =>
        saveToDevice(video?.file ?? { kind: 'url', url: src, signal }, {
          name,
          mediaType,
          keepCopy: true,
          // Asked anew at each call, so that an abort during the save is noticed; a value read
          // here once would stay false.
          shouldAbort: () => signal.aborted,
        }),
      )
      .catch((failure) => {
        const text = tr('保存失败：') + tr(errorMessage(failure))
        const wasTold = isToastedSaveError(failure)
        // A failure that a toast has told is repeated in the card only if the trouble is seen
        // there. One that no toast has told is always put down.
        if (trouble.isSeen || !wasTold) trouble.tell(text, name)
        // While the viewer is open it covers the card, so a failure without a toast of its own
        // gets one here as well.
        if (trouble.isSeen && isOpen && !wasTold) showSaveToastText(text)
      })
  }

  return (
    <section className={styles.card}>
      {!src ? (
        <button
          type="button"
          className={styles.load}
          data-once
          disabled={!path || !bring || percent !== undefined}
          onClick={() => void load()}
        >
          <span className={styles.mark}>
            {percent === undefined ? <Icon name="play" size={20} full /> : <Spinner size={20} />}
          </span>
          {percent === undefined ? tr('下载到手机并播放') : `${tr('正在传输视频…')} ${percent}%`}
        </button>
      ) : isUnfolding ? (
        <button
          type="button"
          className={styles.load}
          aria-label={tr('播放视频')}
          onClick={() => setIsOpen(true)}
        >
          <video src={src} muted playsInline preload="metadata" />
          <span className={styles.mark}>
            <Icon name="play" size={20} full />
          </span>
        </button>
      ) : (
        // biome-ignore lint/a11y/useMediaCaption: nobody has written any
        <video
          className={styles.video}
          src={src}
          controls
          playsInline
          preload="metadata"
          onPlay={({ currentTarget }) => claimAudioPlayer(currentTarget)}
        />
      )}
      <footer className={styles.foot}>
        <span className={styles.name}>
          <Icon name="video" size={16} full />
          <bdi>{shownName}</bdi>
        </span>
        {!error && src && (
          <IconButton
            icon="download"
            size={16}
            tone="faint"
            label={tr('保存视频')}
            disabled={isSaving}
            onClick={save}
          />
        )}
        {!error && path && forward && (
          <IconButton
            icon="forward"
            size={16}
            tone="faint"
            label={tr('转发')}
            onClick={() => forward({ text: '', video: { path, name: shownName } })}
          />
        )}
        {!error && report && (
          <ReportButton onReport={() => report(mediaSourceItem('video', { path, url, name }))} />
        )}
      </footer>
      {problem && (
        <p role="alert" className={styles.problem}>
          {problem}
        </p>
      )}
      {isOpen && src && (
        <VideoViewerPortal
          src={src}
          name={shownName}
          duoImFullscreen
          onSave={save}
          onClose={() => setIsOpen(false)}
        />
      )}
    </section>
  )
}

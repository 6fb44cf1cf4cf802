/*
 * Opens the video viewer on clips recorded in the page, upright and wide, and on a blob that is no
 * video. Each goes through show, which makes an object URL for it; the viewer is there as long as
 * src is set.
 */
import { useState } from 'react'
import { Button } from '#ui/kit/Button.tsx'
import { VideoViewerPortal } from '../viewer/video/FullscreenVideoViewer.tsx'
import styles from './Gallery.module.css'
import { film } from './paint.ts'

/** The player, with videos that this page films itself. */
export function Videos() {
  const [src, setSrc] = useState<string>()
  const show = (video: Blob) => setSrc(URL.createObjectURL(video))
  const close = () => {
    // An object URL keeps its blob in memory until it is revoked, so closing frees the recording.
    if (src) URL.revokeObjectURL(src)
    setSrc(undefined)
  }
  return (
    <div className={styles.flow}>
      <Button size="small" onClick={async () => show(await film(640, 360))}>
        landscape
      </Button>
      <Button size="small" onClick={async () => show(await film(360, 780))}>
        portrait
      </Button>
      <Button size="small" onClick={() => show(new Blob(['no video']))}>
        unplayable
      </Button>
      {src && <VideoViewerPortal src={src} name="下山的路上，风很大，一路走了三个小时.mp4" onClose={close} />}
    </div>
  )
}

import { openLayer } from '../../layer/openLayer.ts'
import { Webcam } from './Webcam.tsx'

/** Shows what the camera sees until its user takes a photo or leaves. The camera goes off in any case. */
export function showWebcam(stream: MediaStream, quality: number): Promise<Blob | undefined> {
  return new Promise((resolve) => {
    const settle = (photo?: Blob) => {
      for (const track of stream.getTracks()) track.stop()
      resolve(photo)
      remove()
    }
    const remove = openLayer(<Webcam stream={stream} quality={quality} onDone={settle} />, () => settle())
  })
}

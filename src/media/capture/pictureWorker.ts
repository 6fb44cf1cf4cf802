/*
 * Encodes each posted job and answers on the port that came with it; a failure arrives as
 * undefined.
 */
import { encodePicture, type PictureJob } from './encodePicture.ts'

self.addEventListener('message', async ({ data, ports }: MessageEvent<PictureJob>) => {
  ports[0]?.postMessage(await encodePicture(data).catch(() => undefined))
})

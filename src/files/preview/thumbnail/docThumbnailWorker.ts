/*
 * Answers a posted file with its thumbnail, or with undefined when reading it throws, so the asker
 * gets a reply either way.
 */
import { makeDocThumbnail } from './makeDocThumbnail.ts'
import type { DocThumbnailRequest } from './messages.ts'

self.addEventListener('message', async ({ data }: MessageEvent<DocThumbnailRequest>) => {
  self.postMessage(await makeDocThumbnail(data.bytes, data.name).catch(() => undefined))
})

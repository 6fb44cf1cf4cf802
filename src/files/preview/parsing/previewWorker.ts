/*
 * Answers each parse request posted to this worker with one message holding its result.
 */
import { handlePreviewRequest } from './handlePreviewRequest.ts'
import type { PreviewParseRequest } from './messages.ts'

self.addEventListener('message', async ({ data }: MessageEvent<PreviewParseRequest>) => {
  self.postMessage(await handlePreviewRequest(data))
})

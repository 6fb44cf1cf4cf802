import { lastSegment } from '../files/paths.ts'
import { isRecord } from '../records.ts'

/** Whether a computer sent a smaller picture in place of the file. */
export const isPreviewReply = (reply: unknown) => isRecord(reply) && reply.preview === true

const previewName = /^(?:[\da-f]{40,64}|[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12})\.[a-z\d]{2,5}$/i

/** Whether the path is one under which computers keep such pictures. */
export const isPreviewFileName = (path: string) => previewName.test(lastSegment(path))

import type { ChunkSource } from '#files/chunkSource.ts'
import { tr } from '#i18n/locale.ts'
import { readAttachmentFile } from '../capture/readAttachmentFile.ts'
import { mediaFailureText } from '../mediaFailures.ts'
import { type Attachment, isImageAttachment, openChunkSource } from '../picker/handles/attachments.ts'

type ReadAttachment =
  | { ok: true; source: ChunkSource | File }
  /** Without a text it was cancelled. */
  | { ok: false; error?: string }

const failed = (reason = 'read_failed', detail?: string): ReadAttachment => {
  const error = reason === 'cancelled' ? undefined : mediaFailureText(reason, 1, detail) || tr('读取文件失败')
  return { ok: false, ...(error && { error }) }
}

const unfinished = {
  empty: '图片还没保存好(相册还在写入),稍后点击重发',
  partial: '图片只写了一半(相册还在写入),稍后点击重发',
} as const

/** Opens a file that is about to be uploaded. A picture is read as a whole, to see whether all of it is there. */
export async function readAttachment(attachment: Attachment): Promise<ReadAttachment> {
  if (!isImageAttachment(attachment)) {
    const opened = await openChunkSource(attachment)
    return opened.ok ? { ok: true, source: opened.source } : failed(opened.reason, opened.detail)
  }
  const { detail, file, reason, state } = await readAttachmentFile(attachment)
  if (state === 'failed' || !file) return failed(reason, detail)
  return state === 'ok' ? { ok: true, source: file } : { ok: false, error: tr(unfinished[state]) }
}

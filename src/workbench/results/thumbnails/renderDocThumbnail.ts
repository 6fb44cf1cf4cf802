import { readStreamInChunks } from '#files/phone/readStream.ts'
import type { DocThumbnail } from '#files/preview/thumbnail/messages.ts'
import { readDocThumbnail } from '#files/preview/thumbnail/readDocThumbnail.ts'
import { abortError } from '#shared/aborted.ts'
import { isHtmlName } from '#shared/files/filePreview.ts'
import type { WorkbenchResult } from '../../records/result.ts'

const KiB = 1024

/** How large a file may be of which a small picture is made; 0 for those of which none can be made. */
function thumbnailByteLimit(name: string): number {
  if (isHtmlName(name)) return 192 * KiB
  return /\.(?:docx|xls|xlsx|xlsm)$/i.test(name) ? 4096 * KiB : 0
}

export function isDocThumbnailable({ attachment, kind }: Pick<WorkbenchResult, 'attachment' | 'kind'>) {
  const limit = thumbnailByteLimit(attachment?.name ?? '')
  return kind === 'file' && attachment !== undefined && limit > 0 && attachment.size <= limit
}

/** Fetches a document and has a small picture made of it. A file that isn't what was said of it throws. */
export async function renderDocThumbnail(
  url: string,
  name: string,
  signal: AbortSignal,
  read = readDocThumbnail,
): Promise<DocThumbnail | undefined> {
  const limit = thumbnailByteLimit(name)
  if (!limit || !/^https?:/i.test(url)) return undefined
  const reply = await fetch(url, {
    signal,
    credentials: 'omit',
    cache: 'no-store',
    referrerPolicy: 'no-referrer',
    redirect: 'error',
  })
  if (reply.status !== 200 || Number(reply.headers.get('content-length')) > limit) {
    await reply.body?.cancel()
    return undefined
  }
  const pieces: Uint8Array<ArrayBuffer>[] = []
  const check = () => {
    if (signal.aborted) throw abortError()
  }
  const stopAtLimit = (total: number) => {
    if (total > limit) throw new Error('larger than it said')
  }
  await readStreamInChunks(reply, (piece) => pieces.push(piece), check, stopAtLimit, 'no content')
  const bytes = new Uint8Array(await new Blob(pieces).arrayBuffer())
  check()
  return read({ name, bytes }, signal)
}

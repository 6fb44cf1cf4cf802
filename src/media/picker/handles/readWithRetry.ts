import { type Clock, sleep, systemClock } from '#platform/clock.ts'
import { isImageComplete } from '#shared/media/imageComplete.ts'

/** How long to wait, time after time, for a photo that the camera is still writing. */
export const standardWaits: readonly number[] = [200, 300, 500, 800, 1200, 1500, 1500, 2000]

/** No picture is larger, and nothing larger is taken into memory as a whole. */
const mostBytesAtOnce = 64 * 1024 * 1024

export type FileState = 'ok' | 'partial' | 'empty'

interface RetryParts {
  /** Where the bytes come from, if not from the file itself. */
  read?: () => Promise<Blob>
  waits?: readonly number[]
  clock?: Clock
}

interface Content {
  content: BlobPart
  state: FileState
}

/** A read that no later one will do better. */
export class FinalReadError extends Error {}

/** Reads a file, again and again while it is empty or its picture not whole. */
export async function readWithRetry(
  file: File,
  { read = async () => file, waits = standardWaits, clock = systemClock }: RetryParts = {},
): Promise<{ file: File; state: FileState; waited: number }> {
  const { name, type, lastModified } = file
  let waited = 0
  for (let attempt = 0; ; attempt++) {
    let isFinal = false
    const { content, state } = await read()
      .then((blob) => takeIn(blob, name))
      .catch((error: unknown): Content => {
        isFinal = error instanceof FinalReadError
        return { content: '', state: 'empty' }
      })
    const wait = waits[attempt]
    if (state === 'ok' || isFinal || wait === undefined) {
      const copy = new File([content], name, { type: type || 'application/octet-stream', lastModified })
      return { file: copy, state, waited }
    }
    await sleep(wait, clock)
    waited += wait
  }
}

/** The bytes themselves: the place where a phone or browser has them may be gone when they are sent. */
async function takeIn(blob: Blob, name: string): Promise<Content> {
  if (blob.size > mostBytesAtOnce) return { content: blob, state: 'ok' }
  const bytes = new Uint8Array(await blob.arrayBuffer())
  if (!bytes.length) return { content: bytes, state: 'empty' }
  return { content: bytes, state: isImageComplete(bytes, name) === false ? 'partial' : 'ok' }
}

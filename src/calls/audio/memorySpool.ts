import { fillPlaceholders } from '#shared/text/translate.ts'
import type { CallSpool } from './recording.ts'
import { createSpoolWriter, recordingBytesPerSecond } from './spoolWriter.ts'

/** A recording that lives as long as the page. */
export interface MemorySpool extends CallSpool {
  readSegment(index: number): Promise<Uint8Array<ArrayBuffer>>
}

export function createMemorySpool(maxBytes = 90 * 60 * recordingBytesPerSecond): MemorySpool {
  // The browser may lay blobs aside; an hour and a half of sound would be much for its memory.
  const segments: Blob[] = []
  const writer = createSpoolWriter(
    {
      async write(segment, bytes, first) {
        segments[segment] = new Blob(first ? [bytes] : [segments[segment]!, bytes])
      },
      async discard() {
        segments.length = 0
      },
    },
    { maxBytes, capReason: 'cap-web' },
  )
  return Object.assign(writer, {
    async readSegment(index: number) {
      const segment = segments[index]
      if (!segment) throw new Error(fillPlaceholders('录音段 {index} 不存在', { index }))
      return new Uint8Array(await segment.arrayBuffer())
    },
  })
}

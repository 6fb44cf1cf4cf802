import type { Computer } from '#relay/hosts/computerOf.ts'
import { isRecord } from '#shared/records.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'

/** A multiple of 3: the pieces' base64 texts join into one. */
export const previewChunkBytes = 6 * 1024 * 1024
export const previewRequestTimeoutMs = 35_000

const byteCount = (base64: string) => Math.floor((withoutEnding(base64, '=').length * 3) / 4)

/** A large body, piece by piece, as base64. One with a hole in it is none. */
export async function readTransferChunks(computer: Pick<Computer, 'command'>, xferId: string, size: number) {
  const pieces: string[] = []
  for (let offset = 0; offset < size; offset += previewChunkBytes) {
    const length = Math.min(previewChunkBytes, size - offset)
    const place = { xferId, offset, length }
    const reply = await computer.command('http.readChunk', place, previewRequestTimeoutMs)
    const { dataBase64, done } = isRecord(reply) ? reply : {}
    const piece = typeof dataBase64 === 'string' ? dataBase64 : ''
    pieces.push(piece)
    if (done === true) break
    if (byteCount(piece) !== length) throw new Error('下载不完整（文件可能已改动）')
  }
  return pieces.join('')
}

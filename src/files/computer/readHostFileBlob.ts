import { tr } from '#i18n/locale.ts'
import type { ComputerController } from '#relay/hosts/computerOf.ts'
import { downloadFileFromHost } from './downloadFileFromHost.ts'
import { roadsTo } from './hostFiles.ts'

interface Options {
  maxBytes: number
  signal?: AbortSignal | undefined
}

/** A computer's file to be looked at: it isn't kept. A larger one is refused before any of it comes. */
export async function readHostFileBlob(
  ctl: ComputerController,
  host: string,
  path: string,
  { maxBytes, signal }: Options,
): Promise<Blob> {
  const { command, binaryReader } = roadsTo(ctl, host)
  // As blobs the pieces needn't stay in memory.
  const pieces: Blob[] = []
  const { mediaType } = await downloadFileFromHost(command, path, {
    onMeta({ size }) {
      if (size > maxBytes) throw new Error(tr('文件过大，无法预览'))
    },
    write: (bytes) => pieces.push(new Blob([bytes])),
    shouldAbort: () => signal?.aborted === true,
    ...(binaryReader && { binaryReader }),
  })
  return new Blob(pieces, { type: mediaType })
}

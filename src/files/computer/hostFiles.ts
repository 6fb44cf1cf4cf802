/*
 * Connects the commands of one computer with the transfers in both directions. `roadsTo` picks the
 * commands and, where raw bytes are taken, a reader and a writer for them; sending passes these on
 * to the upload. Fetching lets the download write into a capture on the phone, which is finished
 * on success and discarded on failure.
 */
import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import type { ChunkSource } from '../chunkSource.ts'
import { type CollectedFile, openDownloadCapture } from '../phone/downloadSink.ts'
import { downloadFileFromHost, type HostDownload, type HostFileMeta } from './downloadFileFromHost.ts'
import { hostFileCommandTimeoutMs } from './hostCommands.ts'
import { type BinaryWriter, uploadFileToHost } from './uploadFileToHost.ts'

/** The roads to one computer, raw bytes included where it takes them. */
export function roadsTo(ctl: ComputerController, host: string) {
  const { command, commandBinary, takesBytes } = computerOf(ctl, host)
  // Left undefined, it makes the upload send its pieces as base64 within the command.
  const binaryWriter: BinaryWriter | undefined = takesBytes
    ? (header, bytes) => commandBinary('fs.writeChunk', header, bytes, hostFileCommandTimeoutMs)
    : undefined
  const binaryReader: HostDownload['binaryReader'] = takesBytes
    ? (range) => command('fs.readChunk', { ...range, binary: true }, hostFileCommandTimeoutMs)
    : undefined
  return { command, binaryWriter, binaryReader }
}

interface HostUpload {
  onPct?: (percent: number) => void
  shouldAbort?: () => boolean
}

/** Writes a file into a folder of a computer. */
export function sendFileToHost(
  ctl: ComputerController,
  host: string,
  file: File | ChunkSource,
  folder: string,
  { onPct, shouldAbort }: HostUpload = {},
) {
  const { command, binaryWriter } = roadsTo(ctl, host)
  return uploadFileToHost(command, file, folder, onPct, shouldAbort, binaryWriter)
}

/** Brings a computer's file to this phone; whoever gets it saves, shares or opens it. A part of a file doesn't stay. */
export async function fetchFileFromHost(
  ctl: ComputerController,
  host: string,
  path: string,
  options: Pick<HostDownload, 'onMeta' | 'onProgress' | 'shouldAbort'> = {},
): Promise<HostFileMeta & { file: CollectedFile }> {
  const { command, binaryReader } = roadsTo(ctl, host)
  const { shouldAbort, onMeta } = options
  let capture: ReturnType<typeof openDownloadCapture> | undefined
  // Opens the capture at most once: `onMeta` does so before the first piece, and the call after
  // the download gets the same one back to finish it.
  const open = (name: string) => {
    capture ??= openDownloadCapture(name, shouldAbort && { shouldAbort })
    return capture
  }
  try {
    const meta = await downloadFileFromHost(command, path, {
      ...options,
      ...(binaryReader && { binaryReader }),
      // The caller's check runs first. If it throws to refuse the file, no capture exists yet and
      // there is nothing to discard.
      onMeta(found) {
        onMeta?.(found)
        open(found.name)
      },
      // The result is handed back because the download awaits it before it writes the next piece.
      write: (bytes) => capture?.write(bytes),
    })
    return { ...meta, file: await open(meta.name).finish() }
  } catch (error) {
    // A failing `finish` ends up here too, since it is awaited inside the `try`.
    await capture?.discard()
    throw error
  }
}

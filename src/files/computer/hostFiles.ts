import type { ChunkSource } from '../chunkSource.ts'
import { type CollectedFile, openDownloadCapture } from '../phone/downloadSink.ts'
import { downloadFileFromHost, type HostDownload, type HostFileMeta } from './downloadFileFromHost.ts'
import { type HostCommand, hostFileCommandTimeoutMs } from './hostCommands.ts'
import { type BinaryWriter, uploadFileToHost } from './uploadFileToHost.ts'

export interface HostLink {
  command(method: string, params: object, timeoutMs?: number, host?: string): Promise<unknown>
  commandBinary(
    method: string,
    params: object,
    bytes: Uint8Array,
    timeoutMs?: number,
    host?: string,
  ): Promise<unknown>
  supportsBinaryTransfer(host?: string): boolean
}

/** The roads to one computer, raw bytes included where it takes them. */
export function roadsTo(ctl: HostLink, host: string) {
  const command: HostCommand = (method, params, timeoutMs) => ctl.command(method, params, timeoutMs, host)
  const binary = ctl.supportsBinaryTransfer(host)
  const binaryWriter: BinaryWriter | undefined = binary
    ? (header, bytes) => ctl.commandBinary('fs.writeChunk', header, bytes, hostFileCommandTimeoutMs, host)
    : undefined
  const binaryReader: HostDownload['binaryReader'] = binary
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
  ctl: HostLink,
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
  ctl: HostLink,
  host: string,
  path: string,
  options: Pick<HostDownload, 'onMeta' | 'onProgress' | 'shouldAbort'> = {},
): Promise<HostFileMeta & { file: CollectedFile }> {
  const { command, binaryReader } = roadsTo(ctl, host)
  const { shouldAbort, onMeta } = options
  let capture: ReturnType<typeof openDownloadCapture> | undefined
  const open = (name: string) => {
    capture ??= openDownloadCapture(name, shouldAbort && { shouldAbort })
    return capture
  }
  try {
    const meta = await downloadFileFromHost(command, path, {
      ...options,
      ...(binaryReader && { binaryReader }),
      onMeta(found) {
        onMeta?.(found)
        open(found.name)
      },
      write: (bytes) => capture?.write(bytes),
    })
    return { ...meta, file: await open(meta.name).finish() }
  } catch (error) {
    await capture?.discard()
    throw error
  }
}

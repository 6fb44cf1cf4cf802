import { hashFileSha256 } from './hashFileSha256.ts'

/** How far it is, then the digest; nothing more when the file can't be read. */
export type HashReport = { fraction: number } | { sha256: string | undefined }

const report = (what: HashReport) => self.postMessage(what)

self.addEventListener('message', async ({ data }: MessageEvent<Blob>) => {
  const sha256 = await hashFileSha256(data, (fraction) => report({ fraction })).catch(() => undefined)
  report({ sha256 })
})

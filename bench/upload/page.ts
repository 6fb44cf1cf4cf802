import { uploadImFile } from '#files/relay/uploadImFile.ts'
import { blobToBase64 } from '#shared/text/base64.ts'

const partBytes = 4 * 1024 * 1024
const chosen = () => document.querySelector('input')!.files![0]!

async function post(base: string, token: string, step: string, body: BodyInit) {
  const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
  const reply = await fetch(`${base}/app/im/upload/${step}`, { method: 'POST', headers, body })
  if (!reply.ok) throw new Error(`HTTP ${reply.status}`)
  return (await reply.json()) as { uploadId: string }
}

async function part(file: File, uploadId: string, seq: number) {
  const bytes = await blobToBase64(file.slice(seq * partBytes, (seq + 1) * partBytes))
  return new Blob([JSON.stringify({ uploadId, seq, bytes })])
}

async function begin(base: string, token: string, file: File) {
  const about = { name: file.name, size: file.size, mime: '' }
  const { uploadId } = await post(base, token, 'init', JSON.stringify(about))
  return { uploadId, count: Math.ceil(file.size / partBytes) }
}

let ready: { uploadId: string; parts: Blob[] } | undefined

const scenes = {
  async upload(base: string, token: string) {
    const file = chosen()
    const result = await uploadImFile({ auth: { base, token }, file, name: file.name })
    if (!result.ok) throw new Error(result.error)
  },

  /** The same requests with nothing but `fetch`. */
  async bare(base: string, token: string) {
    const file = chosen()
    const { uploadId, count } = await begin(base, token, file)
    for (let seq = 0; seq < count; seq++) await post(base, token, 'chunk', await part(file, uploadId, seq))
    await post(base, token, 'complete', JSON.stringify({ uploadId }))
  },

  async prepare(base: string, token: string) {
    const file = chosen()
    const { uploadId, count } = await begin(base, token, file)
    const parts: Blob[] = []
    for (let seq = 0; seq < count; seq++) parts.push(await part(file, uploadId, seq))
    ready = { uploadId, parts }
  },

  /** The same once more with requests that lie ready: as fast as this relay takes them. */
  async prepared(base: string, token: string) {
    const { uploadId, parts } = ready!
    for (const body of parts) await post(base, token, 'chunk', body)
    await post(base, token, 'complete', JSON.stringify({ uploadId }))
    ready = undefined
  },
}

export type Scenes = typeof scenes
Object.assign(window, { scenes })

import { type ImageRef, validateImageRef } from '#shared/media/imageRef.ts'
import { isRecord } from '#shared/records.ts'
import type { HostMethodLink } from '../link.ts'
import {
  type ImageToUpload,
  type ImageUploadOptions,
  type SessionTarget,
  uploadOriginalImages,
} from './imageUpload.ts'

const transferTimeoutMs = 120_000
const readMaxBytes = 1024 * 1024
const paddedBase64 = /^(?:[A-Za-z0-9+/]{4})*(?:[A-Za-z0-9+/]{2}==|[A-Za-z0-9+/]{3}=)?$/

export async function uploadImages(
  link: HostMethodLink,
  images: readonly ImageToUpload[],
  target: SessionTarget,
  options: ImageUploadOptions,
  host?: string,
) {
  const device = link.resolveTarget(host)
  const command = (method: string, params: object) => link.command(method, params, transferTimeoutMs, device)
  return uploadOriginalImages({ command, isCurrent: sameIdentity(link, device) }, target, images, options)
}

/** Tells whether the account and the cloud assistant behind the host are still the ones of now. */
function sameIdentity(link: HostMethodLink, host: string) {
  const account = link.accountName()
  const cloudTarget = link.cloudTargets.get(host)
  return () => link.accountName() === account && link.cloudTargets.get(host) === cloudTarget
}

/** Reads back a piece of an uploaded image. */
export async function readImageAttachment(
  link: HostMethodLink,
  ref: ImageRef,
  target: SessionTarget,
  offset: number,
  length: number,
  host?: string,
) {
  const valid =
    validateImageRef(ref) &&
    Number.isSafeInteger(offset) &&
    offset >= 0 &&
    offset < ref.size &&
    Number.isSafeInteger(length) &&
    length >= 1 &&
    length <= readMaxBytes
  if (!valid) throw new Error('无效原图读取范围')
  const device = link.resolveTarget(host)
  const isCurrent = sameIdentity(link, device)
  const params = { ...target, ref, offset, length }
  const reply = await link.command('image.readChunk', params, transferTimeoutMs, device)
  if (!isCurrent()) throw new Error('账号或宿主身份已变化')
  const expected = Math.min(length, ref.size - offset)
  if (!isRecord(reply) || reply.total !== ref.size || !holdsBytes(reply.dataBase64, expected)) {
    throw new Error('无效原图读取响应')
  }
  return reply as Record<string, unknown> & { total: number; dataBase64: string }
}

/** Standard base64 with padding that stands for exactly so many bytes. */
function holdsBytes(text: unknown, count: number) {
  if (typeof text !== 'string' || text.length !== 4 * Math.ceil(count / 3)) return false
  const padding = text.endsWith('==') ? 2 : text.endsWith('=') ? 1 : 0
  return paddedBase64.test(text) && (text.length / 4) * 3 - padding === count
}

/** The bytes of a file, where the host takes them raw. */
export const binaryWriteChunk = (link: HostMethodLink, params: object, bytes: Uint8Array) =>
  link.commandBinary('fs.writeChunk', params, bytes, transferTimeoutMs)

/** The bytes come as `binaryBody` of the result. */
export const binaryReadChunk = (link: HostMethodLink, params: object) =>
  link.command('fs.readChunk', { ...params, binary: true }, transferTimeoutMs)

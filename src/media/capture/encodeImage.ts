/*
 * Turns a picture blob into a payload by trying up to three ways to read it: the shared encoder,
 * then the page's own image element, then the relay. Only the answer 'undecodable' leads from the
 * encoder to the next way; an undefined from it is final, since the picture was read but no form
 * of it fits. What the relay converts goes through the same encoding again, so the limits on side
 * and bytes hold for it too.
 */
import { systemClock } from '#platform/clock.ts'
import { timedRequest } from '#relay/http/timedRequest.ts'
import type { HttpAuth } from '#relay/link.ts'
import { isRecord } from '#shared/records.ts'
import { base64ToBytes, blobToBase64 } from '#shared/text/base64.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'
import { imageQualityPreset } from '../picker/options/qualities.ts'
import { imageByteCap } from '../picker/options/sizeChecks.ts'
import { type ImagePayload, pictureTypeOf } from './imagePayload.ts'
import { PictureEncoder } from './PictureEncoder.ts'

const transcodeTimeoutMs = 30_000
const transcodeMostBytes = 12 * 1024 * 1024
/**
 * Base64 spends 4 characters on 3 bytes, so 16 Mi characters hold at most 12 Mi bytes, the same
 * bound as for what is sent.
 */
const transcodedMostCharacters = 16 * 1024 * 1024

const encoder = new PictureEncoder()

interface EncodeOptions {
  maxSide?: number
  quality?: number
  /** Lets the relay convert what this device can't read. */
  auth?: HttpAuth | null
}

/** A picture as a message to an AI can carry it. It never fails: without an answer there is no such form of it. */
export async function encodeImage(
  blob: Blob,
  { maxSide = imageQualityPreset().maxSide, quality = 85, auth }: EncodeOptions = {},
): Promise<ImagePayload | undefined> {
  const rules = { maxSide, quality, maxBytes: imageByteCap }
  const encoded = await encoder.encode({ source: blob, ...rules })
  if (encoded !== 'undecodable') return encoded
  const drawn = await drawnByPage(blob)
  if (drawn) {
    const redrawn = await encoder.encode({ source: drawn, ...rules })
    return redrawn === 'undecodable' ? undefined : redrawn
  }
  const converted = auth ? await transcode(blob, auth).catch(() => undefined) : undefined
  // Passed on without `auth`, so a converted picture that can't be read either ends in undefined
  // instead of a second request.
  return converted && encodeImage(converted, { maxSide, quality })
}

/** Some kinds of pictures are read by the page only. */
async function drawnByPage(blob: Blob): Promise<ImageBitmap | undefined> {
  const image = new Image()
  image.src = URL.createObjectURL(blob)
  try {
    await image.decode()
    return await createImageBitmap(image)
  } catch {
    return undefined
  } finally {
    URL.revokeObjectURL(image.src)
  }
}

async function transcode(blob: Blob, { base, token }: HttpAuth): Promise<Blob | undefined> {
  if (blob.size < 1 || blob.size > transcodeMostBytes) return undefined
  const body = JSON.stringify({
    mediaType: blob.type || 'application/octet-stream',
    dataBase64: await blobToBase64(blob),
  })
  const answer: unknown = await timedRequest(systemClock, transcodeTimeoutMs, async (signal) => {
    const reply = await fetch(`${withoutEnding(base, '/')}/app/image/transcode`, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body,
      signal,
    })
    return reply.ok ? reply.json() : undefined
  })
  const { dataBase64 } = isRecord(answer) ? answer : {}
  if (typeof dataBase64 !== 'string' || dataBase64.length > transcodedMostCharacters) return undefined
  const bytes = base64ToBytes(dataBase64)
  const type = pictureTypeOf(bytes)
  // The type comes from the first bytes, not from the reply; a GIF or WebP is turned down here
  // although `pictureTypeOf` knows it.
  return type === 'image/png' || type === 'image/jpeg' ? new Blob([bytes], { type }) : undefined
}

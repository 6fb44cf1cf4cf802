/*
 * Fetches a pet's sheet from the relay unless a kept copy still matches the announced size and
 * digest. A download is checked in the same way before it is kept. The signal is looked at again
 * after the waits, so an abandoned load stops between steps.
 */
import { systemClock } from '#platform/clock.ts'
import { timedRequest } from '#relay/http/timedRequest.ts'
import type { HttpAuth } from '#relay/link.ts'
import { sha256Hex } from '#shared/sha256.ts'
import { type PetResource, petSheetMaxBytes } from '../preferences.ts'
import { petAtlasCache } from './PetAtlasCache.ts'

const answerMs = 30_000

/** Only has the form of an address; nobody ever asks there. */
const nowhere = 'https://pets.tovra.invalid'

/**
 * The revision must stay the last segment, as eviction finds other revisions by what stands before
 * it. Encoding keeps a slash in a scope or id from adding a segment.
 */
export const petAtlasKey = (scope: string, { id, revision }: Pick<PetResource, 'id' | 'revision'>) =>
  `${nowhere}/${encodeURIComponent(scope)}/${encodeURIComponent(id)}/${revision}`

/** Whether the bytes are those that the relay has told of. */
async function verifyPetAtlas(blob: Blob, { bytes, revision }: Pick<PetResource, 'bytes' | 'revision'>) {
  if (blob.size === 0 || blob.size > petSheetMaxBytes || blob.size !== bytes) return false
  // Pages without a secure address have no digest.
  if (!globalThis.crypto?.subtle) return true
  // Bytes that can't be read or digested count as not matching.
  return blob
    .arrayBuffer()
    .then(sha256Hex)
    .then(
      (digest) => digest === revision,
      () => false,
    )
}

/** The whole sheet of a pet: the kept one, or else the relay's. */
export async function fetchPetAtlas(
  scope: string,
  pet: PetResource,
  auth: HttpAuth | null,
  signal: AbortSignal,
): Promise<Blob> {
  signal.throwIfAborted()
  const key = petAtlasKey(scope, pet)
  const kept = await petAtlasCache.get(key)
  signal.throwIfAborted()
  if (kept && (await verifyPetAtlas(kept, pet))) return whole(kept, signal)
  // Removes the copy that failed the check, even when no download can follow.
  if (kept) await petAtlasCache.delete(key)
  signal.throwIfAborted()
  // Comes after the look into the cache, so a kept sheet serves without a login.
  if (!auth) throw new Error('pet_offline_uncached')
  const blob = await timedRequest(systemClock, answerMs, (timeout) =>
    download(pet, auth, firstOf(signal, timeout)),
  )
  signal.throwIfAborted()
  if (!(await verifyPetAtlas(blob, pet))) throw new Error('pet_atlas_invalid')
  signal.throwIfAborted()
  await petAtlasCache.put(key, blob)
  return whole(blob, signal)
}

function whole(blob: Blob, signal: AbortSignal) {
  signal.throwIfAborted()
  return blob
}

/**
 * Aborts with the reason of whichever signal comes first; its own signal then takes the remaining
 * listeners off.
 */
function firstOf(...signals: AbortSignal[]) {
  const either = new AbortController()
  for (const signal of signals)
    signal.addEventListener('abort', () => either.abort(signal.reason), { once: true, signal: either.signal })
  return either.signal
}

async function download({ id, revision }: PetResource, { base, token }: HttpAuth, signal: AbortSignal) {
  const path = `/app/pets/${encodeURIComponent(id)}/atlas?revision=${encodeURIComponent(revision)}`
  // Drops one slash at the end of the base, as the path begins with one.
  const reply = await fetch(base.replace(/\/$/, '') + path, {
    headers: { authorization: `Bearer ${token}` },
    signal,
  })
  // `fetch` resolves for error statuses too, and their body is no sheet.
  if (!reply.ok) throw new Error('pet_atlas_unavailable')
  return reply.blob()
}

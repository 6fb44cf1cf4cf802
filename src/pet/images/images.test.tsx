/*
 * Tests the way of a sheet from the relay through checking and scaling to the shown picture.
 * Canvas and cache are the browser's own, while `fetch` and the controller are replaced. Sheets
 * are painted on the spot, so the expected colours and digests follow from known pixels.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { sha256Hex } from '#shared/sha256.ts'
import type { PetResource } from '../preferences.ts'
import { fetchPetAtlas, petAtlasKey } from './atlas.ts'
import { petAtlasCache } from './PetAtlasCache.ts'
import { scaledPetImage } from './scaledPetImage.ts'
import { type LoadedImage, usePetImage } from './usePetImage.ts'

afterEach(() => vi.unstubAllGlobals())

const auth = { base: 'https://relay.test/', token: 'token' }
const { signal } = new AbortController()

/** A sheet whose first cell is red, and the rest blue. */
async function sheet(width = 1536, height = 2288): Promise<Blob> {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d')!
  context.fillStyle = '#0000ff'
  context.fillRect(0, 0, width, height)
  // Painted after the blue, which would cover it otherwise. The cell is 192 × 208, and the sheet
  // holds 8 × 11 of them.
  context.fillStyle = '#ff0000'
  context.fillRect(0, 0, 192, 208)
  return new Promise((resolve) => canvas.toBlob((blob) => resolve(blob!)))
}

async function pixels(picture: Blob, ...places: [x: number, y: number][]) {
  const image = await createImageBitmap(picture)
  const canvas = Object.assign(document.createElement('canvas'), { width: image.width, height: image.height })
  const context = canvas.getContext('2d')!
  context.drawImage(image, 0, 0)
  // Leaves out the alpha value, so red reads as 255,0,0.
  const colors = places.map(([x, y]) => [...context.getImageData(x, y, 1, 1).data.slice(0, 3)].join())
  return { size: `${image.width}x${image.height}`, colors }
}

async function petOf(id: string, blob: Blob): Promise<PetResource> {
  // The revision is the digest of the bytes, which is what the check of a download compares.
  const revision = await sha256Hex(await blob.arrayBuffer())
  return { id, name: id, revision, layout: 'tovra-8x11-v1', bytes: blob.size, mimeType: 'image/png' }
}

test('a sheet is scaled once, without the colours of neighbours', async () => {
  const load = vi.fn(() => sheet())
  // The cache is a database that may outlive a test, so a random key makes sure that nothing is
  // kept yet.
  const key = `https://pets.test/scope/${Math.random()}/1`
  const small = await scaledPetImage(key, 'atlas', load, signal, 120)
  // Scaled cells are 120 × 130. The first place is the last pixel of the red cell, the other two
  // are the first pixels to its right and below it; blended edges would show as mixed colours.
  expect(await pixels(small, [119, 129], [120, 0], [0, 130])).toEqual({
    size: '960x1430',
    colors: ['255,0,0', '0,0,255', '0,0,255'],
  })
  // Another kind and width has a key of its own, so the sheet is loaded a second time: 168 × 208 /
  // 192 gives 182.
  expect((await pixels(await scaledPetImage(key, 'preview', load, signal, 168))).size).toBe('168x182')
  await scaledPetImage(key, 'atlas', load, signal, 120)
  // The third call found the first picture kept.
  expect(load).toHaveBeenCalledTimes(2)
  // 2000 is not the 2288 that 11 rows need, so scaling doesn't start.
  await expect(scaledPetImage(`${key}0`, 'preview', () => sheet(1536, 2000), signal, 120)).rejects.toThrow(
    'pet_atlas_dimensions',
  )
})

test('a sheet comes from the relay once, and only when it is the one that was told of', async () => {
  const blob = await sheet()
  const pet = await petOf(`pet ${Math.random()}`, blob)
  // As long as the real sheet but all zeros, so the size passes and the digest decides.
  const other = new Blob([new Uint8Array(blob.size)], { type: 'image/png' })
  const fetch = vi.fn(async () => new Response(other))
  vi.stubGlobal('fetch', fetch)
  await expect(fetchPetAtlas('account:u1', pet, null, signal)).rejects.toThrow('pet_offline_uncached')
  await expect(fetchPetAtlas('account:u1', pet, auth, signal)).rejects.toThrow('pet_atlas_invalid')
  expect(await petAtlasCache.get(petAtlasKey('account:u1', pet))).toBeUndefined()

  fetch.mockImplementation(async () => new Response(blob))
  expect((await fetchPetAtlas('account:u1', pet, auth, signal)).size).toBe(blob.size)
  // Without a login this can't download, so the sheet must come from the cache.
  expect((await fetchPetAtlas('account:u1', pet, null, signal)).size).toBe(blob.size)
  const [url] = fetch.mock.lastCall as unknown as [string]
  expect(url).toBe(`https://relay.test/app/pets/${encodeURIComponent(pet.id)}/atlas?revision=${pet.revision}`)
})

function Picture({ ctl, load }: { ctl: MultiNodeController; load: () => Promise<LoadedImage> }) {
  const image = usePetImage(ctl, 'a', load)
  return <p>{image?.url ?? (image?.failed ? 'failed' : 'loading')}</p>
}

test('a picture that failed without the relay comes by itself when that is back', async () => {
  const changes = new Changes()
  // Stands in for the controller with a status and a way to tell of changes.
  const relay = { status: 'offline', changes }
  const load = vi.fn(async () => {
    if (relay.status !== 'online') throw new Error('pet_offline_uncached')
    return { url: 'there', free: () => {} }
  })
  const screen = await render(<Picture ctl={relay as unknown as MultiNodeController} load={load} />)
  await expect.element(screen.getByText('failed')).toBeVisible()
  // Set before telling, because the load that follows reads it.
  relay.status = 'online'
  changes.tell()
  await expect.element(screen.getByText('there')).toBeVisible()
  expect(load).toHaveBeenCalledTimes(2)
})

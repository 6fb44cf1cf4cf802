import { afterEach, expect, test, vi } from 'vitest'
import { sha256Hex } from '#shared/sha256.ts'
import { FileHasher } from './FileHasher.ts'

afterEach(() => void vi.unstubAllGlobals())

test('files are hashed beside the page, one after the other; one that nobody wants holds up no other', async () => {
  const bytes = new Uint8Array(9 << 20).map((_, index) => index % 251)
  const { hash } = new FileHasher()
  const fractions: number[] = []
  const [first, unwanted, empty] = await Promise.all([
    hash(new Blob([bytes]), (fraction) => fractions.push(fraction) > 0),
    hash(new Blob([bytes]), (fraction) => fraction === 0),
    hash(new Blob(), () => true),
  ])
  expect([first, unwanted]).toEqual([await sha256Hex(bytes.buffer), undefined])
  expect(empty).toBe(await sha256Hex(new ArrayBuffer(0)))
  expect(fractions).toEqual([0, 4 / 9, 8 / 9, 1])
})

test('a file is hashed although its worker can’t be fetched', async () => {
  class LostWorker extends Worker {
    constructor() {
      super('/nowhere.js', { type: 'module' })
    }
  }
  vi.stubGlobal('Worker', LostWorker)
  const { hash } = new FileHasher()
  const digests = await Promise.all([hash(new Blob(['a']), () => true), hash(new Blob(['b']), () => true)])
  expect(await hash(new Blob(['c']), (fraction) => fraction === 0)).toBeUndefined()
  vi.unstubAllGlobals()
  expect(digests).toEqual(
    await Promise.all(['a', 'b'].map((text) => new FileHasher().hash(new Blob([text]), () => true))),
  )
})

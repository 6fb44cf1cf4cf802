/*
 * Takes an `IdempotentUploadBatch` through repeated, changed, cancelled and failing uploads, with
 * plain functions in place of a network. Where ids matter they come from a counter, so a higher
 * number shows that a new batch was begun.
 */
import { expect, test } from 'vitest'
import { IdempotentUploadBatch } from './IdempotentUploadBatch.ts'

/**
 * Equal in content but not the same object: batches are compared by identity, so swapping the two
 * makes another batch.
 */
const [a, b] = [{}, {}]

test('the same batch keeps its id until something differs or it is cancelled', async () => {
  let minted = 0
  const batch = new IdempotentUploadBatch(() => `id-${++minted}`)
  const idFor = async (items: object[], target = 'x') => {
    const outcome = await batch.upload(items, target, async (id) => id)
    return outcome.kind === 'uploaded' && outcome.refs
  }
  expect(await idFor([a, b])).toBe('id-1')
  expect(await idFor([a, b])).toBe('id-1')
  expect(await idFor([b, a])).toBe('id-2')
  expect(await idFor([b, a], 'y')).toBe('id-3')
  expect(await idFor([b], 'y')).toBe('id-4')
  batch.cancel()
  expect(await idFor([b], 'y')).toBe('id-5')
})

test('one batch runs at a time; a cancelled one ends at once, whatever becomes of it', async () => {
  const batch = new IdempotentUploadBatch(() => 'id')
  let fail: (error: Error) => void = () => {}
  const running = batch.upload([a], '', () => new Promise((_, reject) => (fail = reject)))
  expect(await batch.upload([b], '', async () => 1)).toEqual({ kind: 'busy' })
  batch.cancel()
  expect(await running).toEqual({ kind: 'cancelled' })
  expect(await batch.upload([b], '', async () => 1)).toEqual({ kind: 'uploaded', refs: 1 })
  // The run fails only after its caller was told of the cancelling, and this mustn't surface as an
  // unhandled rejection.
  fail(new Error('late'))
})

test('a failure tells its message and what lies behind it', async () => {
  const batch = new IdempotentUploadBatch(() => 'id')
  const cause = new Error('socket')
  // Thrown before there is a promise, yet it has to arrive as an outcome.
  const outcome = batch.upload([a], '', () => {
    throw new Error('no', { cause })
  })
  expect(await outcome).toEqual({ kind: 'failed', message: 'no', cause })
})

/*
 * Exercises the note encryption with real key derivation: what is encrypted opens only with its
 * own password and bound id, and a seal used twice yields different salts and output that still
 * opens.
 */
import { expect, test } from 'vitest'
import { base64ToBytes, bytesToBase64 } from '#shared/text/base64.ts'
import { newNotebookPage } from '../notes/note.ts'
import { decryptNoteText, encryptNoteText, NoteSeal, openSealed } from './cipher.ts'

test('a text opens with its password for its own note only, and only as it was', async () => {
  const [one, other] = await Promise.all([1, 2].map(() => encryptNoteText('密 text', 'secret', 'a')))
  for (const field of ['salt', 'iv', 'data'] as const) expect(one![field]).not.toBe(other![field])
  expect(await decryptNoteText(other!, 'secret', 'a')).toBe('密 text')
  // Flips the lowest bit of the first byte, so the field stays valid base64 of the same length and
  // only decryption can notice.
  const spoiled = (field: 'salt' | 'iv' | 'data') => {
    const bytes = base64ToBytes(one![field])
    bytes[0]! ^= 1
    return { ...one!, [field]: bytesToBase64(bytes) }
  }
  const tries = [
    decryptNoteText(one!, 'Secret', 'a'),
    decryptNoteText(one!, 'secret', 'b'),
    ...(['salt', 'iv', 'data'] as const).map((field) => decryptNoteText(spoiled(field), 'secret', 'a')),
  ]
  // Unlike `Promise.all`, this waits for all five attempts, so one rejection can't hide another
  // that succeeds.
  const results = await Promise.allSettled(tries)
  expect(results.map(({ status }) => status)).toEqual(Array(5).fill('rejected'))
})

test('a note that is locked again and again has a new key each time', async () => {
  const seal = new NoteSeal('secret')
  const document = { page: newNotebookPage('Plan'), history: [] }
  const [one, other] = [await seal.seal(document, 'a'), await seal.seal(document, 'a')]
  expect(one.salt).not.toBe(other.salt)
  expect(await openSealed(other, 'secret', 'a')).toEqual(document)
  // Pages of 90,000 characters use up the 200,000 allowed: 110,000 are left, then 20,000, and the
  // third would overdraw, so two of the forty stay.
  const earlier = { at: 1, page: { ...document.page, markdown: 'x'.repeat(90_000) } }
  const long = await seal.seal({ ...document, history: Array(40).fill(earlier) }, 'a')
  expect((await openSealed(long, 'secret', 'a')).history).toHaveLength(2)
})

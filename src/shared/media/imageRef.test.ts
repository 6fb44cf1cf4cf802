/*
 * Checks that a reference to an uploaded image is either copied field by field or refused as a
 * whole, mostly by changing one field of a valid one.
 */
import { expect, test } from 'vitest'
import { imageRefMaxBytes, validateImageRef } from './imageRef.ts'

const hex = 'a1'.repeat(32)
const image = {
  name: '照片.png',
  kind: 'image-ref',
  version: 1,
  id: `${hex}-0`,
  sha256: hex,
  size: 1,
  mediaType: 'image/png',
}

test('a reference is read as a clean copy in a fixed order', () => {
  const { name, ...nameless } = image
  // Comparing the JSON also fixes the order of the keys: name comes first in the input and last in
  // the copy.
  expect(JSON.stringify(validateImageRef(image))).toBe(JSON.stringify({ ...nameless, name }))
  expect(validateImageRef(nameless)).toEqual(nameless)
})

// Places count from 0, so 98 is the last of 99 images.
test.each([{ id: `${hex}-98` }, { size: imageRefMaxBytes }, { name: 'n'.repeat(1024) }])(
  'accepted at the limit: %j',
  (change) => expect(validateImageRef({ ...image, ...change })).toEqual({ ...image, ...change }),
)

// A place with a leading zero is refused, so each place has one spelling.
test.each([
  { id: `${hex}-99` },
  { id: `${hex}-01` },
  { id: `${hex}-` },
  { id: hex },
  { id: `${hex.toUpperCase()}-0` },
  { sha256: hex.slice(1) },
  { size: 0 },
  { size: 1.5 },
  { size: imageRefMaxBytes + 1 },
  { mediaType: 'image/heic' },
  { name: '' },
  { name: 'a\0b' },
  { name: 'n'.repeat(1025) },
  { version: '1' },
  { extra: 1 },
])('refused: %j', (change) => expect(validateImageRef({ ...image, ...change })).toBeUndefined())

/*
 * Runs `withoutPlace` over sample photos and films and checks that every known trace of a place is
 * gone, while name, size, a kept word and the pixels stay as they were. Files are compared as
 * strings of one character per byte, so a byte pattern can be looked for like a word. The later
 * tests cover a film within a photo, a film too large to hold, and input that has to come back
 * untouched.
 */
import { expect, test } from 'vitest'
import type { ChunkSource } from '../chunkSource.ts'
import { withoutPlace } from './withoutPlace.ts'

/** Taken on a phone at 52° 31′ 12″ N, 13° 24′ 18″ E, which held it upright. */
const samples = import.meta.glob<string>('./samples/*', { eager: true, import: 'default', query: '?url' })

/**
 * The file gets no type, so only its bytes can tell the format.
 */
async function sample(name: string) {
  const [, url = ''] = Object.entries(samples).find(([path]) => path.endsWith(`/${name}`)) ?? []
  return new File([await (await fetch(url)).arrayBuffer()], name)
}

const bytesOf = async (file: Blob) => new Uint8Array(await file.arrayBuffer())
/**
 * No decoder is used, for it would merge or replace bytes; here an index in the string is also an
 * offset in the file.
 */
const textOf = (bytes: Uint8Array) => Array.from(bytes, (byte) => String.fromCharCode(byte)).join('')

/** Degrees and minutes as EXIF has them, the way in which they were found, and what other descriptions say. */
const traces = [
  '\0\0\0\x34\0\0\0\x01',
  '\0\0\0\x0d\0\0\0\x01',
  'FUSED',
  'GPS',
  '+52.5',
  '\xa9xyz',
  'loci',
  'zTXt',
]
/**
 * Answers with the traces themselves rather than yes or no, so a failing test names what was left
 * behind.
 */
const tracesIn = async (file: Blob) => {
  const text = textOf(await bytesOf(file))
  return traces.filter((trace) => text.includes(trace))
}

/** The picture as the browser shows it; nothing for what this one can't draw. */
async function drawn(file: Blob) {
  // Where decoding fails, both sides of the comparison are undefined, and the other checks have to
  // speak for that format.
  const picture = await createImageBitmap(file).catch(() => undefined)
  if (!picture) return undefined
  const { height, width } = picture
  const pen = new OffscreenCanvas(width, height).getContext('2d')!
  pen.drawImage(picture, 0, 0)
  return {
    height,
    width,
    pixels: textOf(pen.getImageData(0, 0, width, height).data as Uint8ClampedArray & Uint8Array),
  }
}

test.each([
  ['sunset.jpg', 'Phone'],
  ['sunset.png', 'Phone'],
  ['sunset.webp', 'Phone'],
  ['sunset.heic', 'Phone'],
  ['packed.png', 'Sunset'],
  ['sunset.mp4', 'Sunset'],
  ['sunset.mov', 'Phone'],
])('%s no longer tells where it was taken, and is the same in all else', async (name, kept) => {
  const file = await sample(name)
  // A sample without any trace would make the check after cleaning meaningless.
  expect(await tracesIn(file)).not.toEqual([])
  const clean = await withoutPlace(file)
  expect(await tracesIn(clean)).toEqual([])
  expect([clean.name, clean.size]).toEqual([name, file.size])
  expect(textOf(await bytesOf(clean))).toContain(kept)
  expect(await drawn(clean)).toEqual(await drawn(file))
})

test('the film that moves within a photo has no place either', async () => {
  // The first bytes are those of a JPEG, so the film is reached as part of a picture and not by
  // the walk through a film's boxes.
  const moving = new File([await sample('sunset.jpg'), await sample('sunset.mp4')], '日落.jpg')
  expect(await tracesIn(await withoutPlace(moving))).toEqual([])
})

test('of a film of gigabytes only what describes it is read, and each part comes without the place', async () => {
  const film = await bytesOf(await sample('sunset.mp4'))
  // A box begins with four bytes of size, then its type; hence the step back from the name.
  const sizeAt = textOf(film).indexOf('mdat') - 4
  const end = sizeAt + new DataView(film.buffer).getUint32(sizeAt)
  // The enlarged size still has to fit the 32 bits of the box header: 3 GiB does, 4 GiB would not.
  const added = 3 * 1024 ** 3
  new DataView(film.buffer).setUint32(sizeAt, end - sizeAt + added)
  let read = 0
  const source: ChunkSource = {
    name: '日落.mp4',
    type: 'video/mp4',
    size: film.length + added,
    async slice(from, to) {
      read += to - from
      // Plays a film whose media data is 3 GiB longer: offsets before `end` stand as they are,
      // later ones are moved back, so `end + added` reads the sample at `end`.
      return film.slice(from < end ? from : from - added, to <= end ? to : to - added)
    },
  }
  const clean = await withoutPlace(source)
  // Fewer bytes than even the small sample has, which shows that the media data was skipped.
  expect(read).toBeLessThan(film.length)
  const parts: Uint8Array<ArrayBuffer>[] = []
  // Small pieces let the emptied stretch begin or end in the middle of one, where only the overlap
  // may be replaced.
  for (let at = end + added; at < source.size; at += 100)
    parts.push(await clean.slice(at, Math.min(at + 100, source.size)))
  expect(await tracesIn(new Blob(parts))).toEqual([])
  expect(await bytesOf(new Blob(parts))).toHaveLength(film.length - end)
})

const jpeg = '\xff\xd8\xff\xe1'
test.each([
  ['a text', 'GPS 52.52, 13.405'],
  ['nothing at all', ''],
  ['half a photo', `${jpeg}\0\x20Exif\0\0MM\0*\0\0\0\x08\0\x09\x88\x25`],
  ['directories without end', jpeg + 'II*\0\x08\0\0\0\xff\xff'.repeat(100_000)],
  ['descriptions without end', jpeg + '<rdf:RDF a:GPS="'.repeat(100_000)],
  ['boxes in boxes', `\0\0\0\x08ftyp${'\0\x01\0\0moov'.repeat(10_000)}`],
  ['a box that ends before it begins', '\0\0\0\x08ftyp\0\0\0\x02moov\0\0\0\0\0\0\0\0'],
])('%s stays as it is', async (_, text) => {
  const file = new File([Uint8Array.from(text, (character) => character.charCodeAt(0))], 'a')
  // The very same object has to come back, not an equal copy. In the last case the second box, at
  // 8, claims a length of 2; that is less than the 8 bytes of its header, so the walk gives up.
  expect(await withoutPlace(file)).toBe(file)
})

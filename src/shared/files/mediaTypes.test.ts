/*
 * Checks which media type a file is saved with, which files belong among a phone's photos, and the
 * types of chat files.
 */
import { expect, test } from 'vitest'
import { audioMimeOf, audioNamePattern, belongsInAlbum, imageMimeOf, mimeForSave } from './mediaTypes.ts'

// A known extension beats the given type; otherwise that type is used without parameters, in small
// letters.
test.each([
  ['a.b/Photo.HEIC', undefined, 'image/heic'],
  ['clip.MKV', 'application/octet-stream', 'video/x-matroska'],
  ['report.pdf', 'Application/PDF; charset=x', 'application/pdf'],
  ['.png', undefined, 'application/octet-stream'],
  ['photo.', 'image/png', 'image/png'],
])('%s of the type %s is saved as %s', (name, mediaType, saved) =>
  expect(mimeForSave(name, mediaType)).toBe(saved),
)

// The type counts only where the name has no extension, so "a.pdf" stays out despite image/png.
test.each([
  ['a.jpg', undefined, true, true],
  ['a.MKV', undefined, false, true],
  ['a.heic', undefined, true, true],
  ['a.pdf', 'image/png', false, false],
  ['photo', 'Image/HEIC; a=b', true, true],
  ['photo', 'image/webp', false, true],
  ['photo', undefined, false, false],
])('%s of the type %s belongs among the photos', (name, mediaType, ios, android) => {
  expect(belongsInAlbum(name, mediaType, 'ios')).toBe(ios)
  expect(belongsInAlbum(name, mediaType, 'android')).toBe(android)
})

test('chat files have the types of their names', () => {
  expect([imageMimeOf('a.JPG'), imageMimeOf('a')]).toEqual(['image/jpeg', 'image/png'])
  // An unknown sound gives an empty text, whereas an unknown picture counts as PNG.
  expect([audioMimeOf('a.OPUS'), audioMimeOf('a.mp4')]).toEqual(['audio/ogg; codecs=opus', ''])
  expect(audioNamePattern.test('xmp3')).toBe(false)
})

/*
 * Checks the way of a location from an object to a code block and back out of a text. Writing and
 * reading both pass through validateLocation, so the same limits hold in both directions. The
 * later cases settle which blocks count as locations, depending on what stands around them.
 */
import { describe, expect, test } from 'vitest'
import {
  extractLocations,
  locationBlockText,
  parseLocationSegments,
  placesByName,
  validateLocation,
} from './locationBlocks.ts'

const place = { coordinateSystem: 'WGS-84', lat: 39.9, lng: 116.4 }
const block = locationBlockText(place)

// The order of the fields comes from validateLocation and not from the object given, and the
// missing coordinate system is filled in.
test('a location is written as a small code block', () =>
  expect(locationBlockText({ name: '东门', lng: 116.4, lat: 39.9 })).toBe(
    '```tovra-location\n{"coordinateSystem":"WGS-84","lat":39.9,"lng":116.4,"name":"东门"}\n```',
  ))

// A bad thumb or a blank address is only left out, but a bad coordinate or another coordinate
// system rejects the whole place. The name is cut to 60 code points: "a b " takes 4, which leaves
// 56 for "𠮷", each a surrogate pair that counts once.
test.each([
  [
    { ...place, lat: 39.12345678 },
    { ...place, lat: 39.123457 },
  ],
  [
    { ...place, name: ` a\n\u0000b ${'𠮷'.repeat(70)}` },
    { ...place, name: `a b ${'𠮷'.repeat(56)}` },
  ],
  [{ ...place, thumb: 'a/b', address: ' ' }, place],
  [
    { ...place, thumb: 'a.png' },
    { ...place, thumb: 'a.png' },
  ],
  [
    { ...place, lat: 90, lng: -180 },
    { ...place, lat: 90, lng: -180 },
  ],
  [{ ...place, lat: 90.1 }, undefined],
  [{ ...place, lng: '116' }, undefined],
  [{ ...place, coordinateSystem: 'GCJ-02' }, undefined],
])('%j is read as %j', (value, location) => expect(validateLocation(value)).toEqual(location))

test('a place off the map is not written', () =>
  expect(() => locationBlockText({ ...place, lat: 91 })).toThrow(
    'Invalid location coordinates or coordinate system',
  ))

test('where it can’t be drawn, a place goes by its name', () => {
  const named = locationBlockText({ ...place, name: '东门', address: '一路 1 号' })
  expect(placesByName(`我在\n${named}\n等你`)).toBe('我在\n东门 · 一路 1 号\n等你')
  // Without a name or address the coordinates stand in, latitude first.
  expect(placesByName(block)).toBe('39.9, 116.4')
})

describe('locations in a text', () => {
  test('stand between its parts', () => {
    // The second block has what a fence may have: an indent, blanks around its info, "\r\n", and a
    // closing fence longer than the opening one.
    const text = `我在\n${block}\n和\n  ~~~ tovra-location \r\n${JSON.stringify(place)}\r\n~~~~`
    // The line break behind a closing fence belongs to the block, so the next text begins with "和"
    // and not with an empty line.
    expect(parseLocationSegments(text)).toEqual([
      { type: 'text', text: '我在\n' },
      { type: 'location', location: place },
      { type: 'text', text: '和\n' },
      { type: 'location', location: place },
    ])
    expect(extractLocations(text)).toEqual({ body: '我在\n和\n', locations: [place, place] })
    expect(parseLocationSegments('')).toEqual([])
  })

  // Blanks behind the JSON bring the body to exactly this length; the 1 taken off is the line
  // break before the closing fence, which counts too.
  const padded = (length: number) => {
    const json = JSON.stringify(place)
    return `\`\`\`tovra-location\n${json}${' '.repeat(length - json.length - 1)}\n\`\`\``
  }

  // An open block swallows what follows, but only as far as the quotation or list that holds it.
  test.each([
    ['up to 4096 characters', padded(4096), 1],
    ['not one more', padded(4097), 0],
    ['not with another word', block.replace('location', 'location x'), 0],
    ['not in a larger block', `\`\`\`\`\n${block}\n\`\`\`\``, 0],
    ['not behind an open block', `~~~\n${block}`, 0],
    ['behind a quotation whose block stays open', `> ~~~\n> a\n\n${block}`, 1],
    ['behind a list whose block stays open', `- ~~~\n\n  a\n${block}`, 1],
    ['behind a list whose block began in a later line', `- a\n\n  ~~~\n  b\n${block}`, 1],
    ['within a list', `1. a\n   ${block.replaceAll('\n', '\n   ')}`, 1],
    ['behind a closed block', `~~~\n~~~\n${block}`, 1],
    ['not with broken JSON', block.replace('{', ''), 0],
    ['not within a line', `x ${block}`, 0],
  ])('are read %s', (_, text, count) => expect(extractLocations(text).locations).toHaveLength(count))
})

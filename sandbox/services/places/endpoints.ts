/*
 * Answers address, search and map requests for a point from an invented town. The query shape
 * parses and bounds the coordinates before a handler runs; the map picture is kept as a relay
 * file, and the client gets its id.
 */
import { type Endpoints, signedIn } from '../../core/endpoint.ts'
import { type Color, png } from '../../core/png.ts'
import { object, type Reader, ShapeError, text } from '../../core/shape.ts'
import { relayFilesOf } from '../files/relayFiles.ts'
import { placesAround, streetOf } from './town.ts'

const degrees =
  (most: number): Reader<number> =>
  (value, name) => {
    // NaN stands for whatever isn't a plain decimal, such as '1e2' or '+5'. It fails the
    // comparison below, so one throw covers both bad text and values out of range.
    const number = typeof value === 'string' && /^-?\d+(\.\d+)?$/.test(value) ? Number(value) : Number.NaN
    if (Math.abs(number) <= most) return number
    throw new ShapeError(`${name} must be a number from -${most} to ${most}`)
  }

const point = { lat: degrees(90), lng: degrees(180) }
/**
 * The places come in the order of the town's table, which runs from near to far, so the first six
 * are the nearest.
 */
const nearest = 6

const ground: Color = [233, 236, 231]
const road: Color = [255, 255, 255]
const park: Color = [203, 226, 196]
const pin: Color = [206, 52, 63]

const map = () =>
  png(600, 240, (x, y) => {
    // Both coordinates are fractions of the picture. The factor 2.5 is 600 / 240 and keeps the pin
    // round, with a radius of about 13 pixels.
    if (((x - 0.5) * 2.5) ** 2 + (y - 0.5) ** 2 < 0.003) return pin
    // The first match wins, so the pin covers the roads and the roads cover the park.
    if (Math.abs(y - 0.62 + x * 0.15) < 0.03 || Math.abs(x - 0.36) < 0.012 || Math.abs(x - 0.8) < 0.008)
      return road
    return x > 0.4 && x < 0.75 && y < 0.45 ? park : ground
  })

/** Addresses and places; the map data ends at the border. */
export const placeEndpoints: Endpoints = {
  'GET /app/im/geo/regeo': signedIn({ query: object(point) }, ({ query }) => ({
    address: streetOf(query),
    pois: placesAround(query).slice(0, nearest),
  })),
  'GET /app/im/geo/around': signedIn({ query: object({ ...point, q: text }) }, ({ query }) => ({
    pois: placesAround(query).filter(({ name, address }) => `${name} ${address}`.includes(query.q)),
  })),
  'GET /app/im/geo/static': signedIn({ query: object(point) }, ({ world }) => ({
    fileId: relayFilesOf(world).keep('map.png', map()).id,
  })),
}

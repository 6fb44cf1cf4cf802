import { definedFields } from '../definedFields.ts'
import { parseJson } from '../json.ts'
import { isNumberBetween, isRecord } from '../records.ts'
import { CodeBlocks } from './CodeBlocks.ts'
import { firstCodePoints } from './codePoints.ts'
import { oneLine } from './whitespace.ts'

const infoText = 'tovra-location'
const bodyLimit = 4096

export interface MapLocation {
  coordinateSystem: 'WGS-84'
  lat: number
  lng: number
  name?: string
  address?: string
  /** Key of the stored map picture; "." and ".." are possible and must not get into a path. */
  thumb?: string
}

export type LocationSegment = { type: 'text'; text: string } | { type: 'location'; location: MapLocation }

const rounded = (degrees: number) => Math.round(degrees * 1e6) / 1e6

/** One clean line of a name or an address. */
function clipLocationText(value: unknown, max: number): string | undefined {
  if (typeof value !== 'string') return undefined
  const line = oneLine(value.replace(/(?![\u0080-\u009f])\p{Cc}/gu, ' '))
  return firstCodePoints(line, max) || undefined
}

export function validateLocation(value: unknown): MapLocation | undefined {
  if (!isRecord(value) || !isNumberBetween(value.lat, -90, 90) || !isNumberBetween(value.lng, -180, 180)) {
    return undefined
  }
  const { coordinateSystem = 'WGS-84', lat, lng, name, address, thumb } = value
  if (coordinateSystem !== 'WGS-84') return undefined
  return definedFields({
    coordinateSystem: 'WGS-84',
    lat: rounded(lat),
    lng: rounded(lng),
    name: clipLocationText(name, 60),
    address: clipLocationText(address, 120),
    thumb: typeof thumb === 'string' && /^[A-Za-z0-9._-]{1,200}$/.test(thumb) ? thumb : undefined,
  })
}

export function locationBlockText(location: unknown): string {
  const valid = validateLocation(location)
  if (!valid) throw new Error('Invalid location coordinates or coordinate system')
  return `\`\`\`${infoText}\n${JSON.stringify(valid)}\n\`\`\``
}

/** Splits a text at the locations in it. A location inside another code block stays code. */
export function parseLocationSegments(text: string): LocationSegment[] {
  const segments: LocationSegment[] = []
  let textStart = 0
  for (const { start, info, isBehindMark, body, end } of closedBlocks(text)) {
    const isLocation = !isBehindMark && info === infoText && body.length <= bodyLimit
    const location = isLocation ? validateLocation(parseJson(body)) : undefined
    if (!location) continue
    if (textStart < start) segments.push({ type: 'text', text: text.slice(textStart, start) })
    segments.push({ type: 'location', location })
    textStart = end
  }
  if (textStart < text.length) segments.push({ type: 'text', text: text.slice(textStart) })
  return segments
}

/** The closed code blocks of a text; one that is never closed goes on to the end of what it stands in. */
function* closedBlocks(text: string) {
  const blocks = new CodeBlocks()
  let opening = { start: 0, bodyStart: 0, info: '', isBehindMark: false }
  for (let start = 0; start < text.length; ) {
    const end = text.indexOf('\n', start) + 1 || text.length
    const line = blocks.next(text.slice(start, end))
    if (line.kind === 'opening') opening = { ...line, start, bodyStart: end }
    if (line.kind === 'closing') yield { ...opening, body: text.slice(opening.bodyStart, start), end }
    start = end
  }
}

export const placeName = ({ name, address, lat, lng }: MapLocation) =>
  [name, address].filter(Boolean).join(' · ') || `${lat}, ${lng}`

/** The text with its locations in words, for where they can't be drawn. */
export function placesByName(text: string): string {
  if (!text.includes(infoText)) return text
  return parseLocationSegments(text)
    .map((segment) => (segment.type === 'text' ? segment.text : `${placeName(segment.location)}\n`))
    .join('')
    .trimEnd()
}

/** The text without its locations, and these. */
export function extractLocations(text: string): { body: string; locations: MapLocation[] } {
  const segments = parseLocationSegments(text)
  return {
    body: segments.map((segment) => (segment.type === 'text' ? segment.text : '')).join(''),
    locations: segments.flatMap((segment) => (segment.type === 'location' ? [segment.location] : [])),
  }
}

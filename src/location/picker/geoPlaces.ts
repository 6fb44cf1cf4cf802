import { type LateController, signedInTo } from '#relay/http/SignedIn.ts'
import { filledText, isNumberBetween, isRecord } from '#shared/records.ts'

/** A place that the relay knows. */
export interface GeoPlace {
  name: string
  address: string
  lat: number
  lng: number
  /** From the point that was asked about, in metres. */
  distance?: number
}

export const distanceText = (metres: number) =>
  metres < 1000 ? `${metres}m` : `${(metres / 1000).toFixed(1)}km`

interface Point {
  lat: number
  lng: number
}

/** What the relay knows of places; without a reply there is no answer. */
export interface GeoService {
  describe(point: Point): Promise<{ address: string; places: GeoPlace[] } | undefined>
  search(point: Point, text: string): Promise<GeoPlace[] | undefined>
  /** A small map of the point, as a file of the messaging service. */
  map(point: Point): Promise<string | undefined>
}

export function validPlaces(value: unknown): GeoPlace[] {
  if (!Array.isArray(value)) return []
  return value.flatMap((entry: unknown) => {
    if (!isRecord(entry)) return []
    const { name, address, lat, lng, distance } = entry
    const isPlace =
      typeof name === 'string' &&
      typeof address === 'string' &&
      isNumberBetween(lat, -90, 90) &&
      isNumberBetween(lng, -180, 180)
    if (!isPlace) return []
    return { name, address, lat, lng, ...(isNumberBetween(distance, 0, Infinity) && { distance }) }
  })
}

export function geoService(ctl: LateController): GeoService {
  const signIn = signedInTo(ctl)
  const ask = async (what: string, { lat, lng }: Point, more = '') =>
    (await signIn.ask('GET', `/app/im/geo/${what}?lat=${lat}&lng=${lng}${more}`))?.ok
  return {
    async describe(point) {
      const reply = await ask('regeo', point)
      return reply && { address: filledText(reply.address) ?? '', places: validPlaces(reply.pois) }
    },
    async search(point, text) {
      const reply = await ask('around', point, `&q=${encodeURIComponent(text)}`)
      return reply && validPlaces(reply.pois)
    },
    map: async (point) => filledText((await ask('static', point))?.fileId),
  }
}

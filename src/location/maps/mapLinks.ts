import type { NativePlatform } from '#platform/native.ts'
import { inMainlandChina, toGcj02 } from './chinaOffset.ts'

export type MapApp = 'amap' | 'baidu' | 'apple' | 'google' | 'system'

interface MapLink {
  app: MapApp
  url: string
}

export interface Place {
  lat: number
  lng: number
  name?: string
  address?: string
}

/** A name from outside may hold half a character, which can't be part of an address. */
const encoded = (text: string) => encodeURIComponent(text.replace(/\p{Surrogate}/gu, '\ufffd'))

/** Brackets end the name in a "geo:" address. */
const encodedInBrackets = (text: string) => encoded(text).replaceAll('(', '%28').replaceAll(')', '%29')

const pair = (first: number, second: number) => `${first.toFixed(6)},${second.toFixed(6)}`

function mapUrl(app: MapApp, { lat, lng, name, address }: Place, unnamed: string) {
  const point = pair(lat, lng)
  const title = encoded(name || unnamed)
  switch (app) {
    case 'amap': {
      const shifted = toGcj02(lat, lng)
      return `https://uri.amap.com/marker?position=${pair(shifted.lng, shifted.lat)}&name=${title}&coordinate=gaode&callnative=1`
    }
    case 'baidu': {
      const content = address ? `&content=${encoded(address)}` : ''
      return `https://api.map.baidu.com/marker?location=${point}&title=${title}${content}&coord_type=wgs84&output=html&src=tovra`
    }
    case 'apple':
      return `https://maps.apple.com/?ll=${point}&q=${title}`
    case 'google':
      return `https://www.google.com/maps/search/?api=1&query=${point}`
    case 'system':
      return `geo:${point}?q=${point}(${encodedInBrackets(name || unnamed)})`
  }
}

function appsFor({ lat, lng }: Place, platform: NativePlatform | 'web'): readonly MapApp[] {
  if (inMainlandChina(lat, lng)) return platform === 'ios' ? ['amap', 'baidu', 'apple'] : ['amap', 'baidu']
  return [platform === 'android' ? 'system' : 'apple', 'google', 'amap', 'baidu']
}

/** What can show the place, the likeliest first. `unnamed` is what a place without a name is called. */
export const mapLinksFor = (place: Place, platform: NativePlatform | 'web', unnamed: string): MapLink[] =>
  appsFor(place, platform).map((app) => ({ app, url: mapUrl(app, place, unnamed) }))

/*
 * Answers for a weather station on the internet, out of a fixed table of cities. The one endpoint
 * takes a described request, checks its host and routes it by method and path. What the station
 * says, even its 404, comes back as data inside an ordinary answer, while an unknown host is
 * declined. Reports are kept per world, and `GET /today` counts those that `POST /reports` has
 * left.
 */
import { Decline, type Endpoints, open } from '../../core/endpoint.ts'
import { anyText, object, optional, record, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'

type Sky = readonly [zh: string, en: string]

const skies: Record<string, { degrees: number; sky: Sky }> = {
  shanghai: { degrees: 9, sky: ['多云', 'Cloudy'] },
  hangzhou: { degrees: 7, sky: ['小雨', 'Light rain'] },
  bristol: { degrees: 4, sky: ['大风', 'Windy'] },
}

/** Each report by its key, so that one that comes twice counts once. */
const reportsIn = stateOf((_: World) => new Map<string, string>())

const answer = (status: number, body: object) => ({
  status,
  headers: { 'content-type': 'application/json', 'x-served-by': 'weather-1' },
  body: JSON.stringify(body),
})

/** The servers of authors, which the played phone reaches here as a real one does over the internet. */
export const authorEndpoints: Endpoints = {
  'POST /sandbox/authors': open(
    { body: object({ url: text, method: text, headers: record, body: optional(anyText) }) },
    ({ world, body: { url, method, headers, body } }) => {
      const { host, pathname, searchParams } = new URL(url)
      if (host !== 'weather.example.com') throw new Decline(404, `Nobody listens at ${host}`)
      const reports = reportsIn(world)
      if (method === 'GET' && pathname === '/today') {
        const city = searchParams.get('city') ?? ''
        const known = skies[city]
        if (!known) return answer(404, { error: 'unknown city' })
        // Reports with keys a and b for bristol make 2; sending b again leaves it at 2.
        return answer(200, { ...known, reports: [...reports.values()].filter((one) => one === city).length })
      }
      if (method === 'POST' && pathname === '/reports') {
        // Without a body the city is undefined, which matches no city when reports are counted.
        reports.set(String(headers['idempotency-key']), JSON.parse(body ?? '{}').city)
        return answer(200, { thanks: true })
      }
      return answer(404, { error: 'not found' })
    },
  ),
}

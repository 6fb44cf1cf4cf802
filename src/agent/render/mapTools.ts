/*
 * Turns the arguments and results of map tools into one-line summaries. Both exported functions
 * look up the tool's action by name and hand the fields to the matching entry of `argLabels` or
 * `resultLabels`. The small readers above those tables accept unknown values and give an empty
 * text, an empty list or undefined for what they can't use, and `join` drops such gaps, so a
 * partial result still makes a line.
 */
import { parseJson } from '#shared/json.ts'
import { fieldsOf, isRecord } from '#shared/records.ts'
import { clipCodePoints } from '#shared/text/codePoints.ts'

/** What each of the map tools does. */
const mapToolActions = new Map<string, MapAction>([
  ['map_geocode', 'geocode'],
  ['map_reverse', 'reverse'],
  ['map_search', 'search'],
  ['map_place', 'place'],
  ['map_suggest', 'suggest'],
  ['map_route', 'route'],
  ['map_district', 'district'],
  ['map_ip', 'ip'],
  ['map_weather', 'weather'],
  ['map_traffic', 'traffic'],
  ['map_convert', 'convert'],
])

/**
 * `argLabels` and `resultLabels` are keyed by this union, so a new member doesn't compile until
 * both have an entry for it. `mapToolActions` isn't checked that way and needs its line added by
 * hand.
 */
type MapAction =
  | 'geocode'
  | 'reverse'
  | 'search'
  | 'place'
  | 'suggest'
  | 'route'
  | 'district'
  | 'ip'
  | 'weather'
  | 'traffic'
  | 'convert'

const routeModeLabels = new Map([
  ['driving', '驾车'],
  ['walking', '步行'],
  ['bicycling', '骑行'],
  ['ebike', '电动车'],
  ['transit', '公交'],
  ['distance', '距离'],
])

const trafficLabels = new Map([
  ['smooth', '畅通'],
  ['slow', '缓行'],
  ['congested', '拥堵'],
  ['severely congested', '严重拥堵'],
  ['unknown', '未知'],
])

type Fields = Record<string, unknown>
type Summary = (fields: Fields) => string

const text = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
const listOf = (value: unknown) => (Array.isArray(value) ? value.map(fieldsOf) : [])

/** Texts that hold a number count, and so does nothing at all, as 0. */
function numberOf(value: unknown) {
  // Objects are shut out first because `Number` would read `[]` as 0 and `[5]` as 5.
  const number = typeof value === 'object' && value !== null ? Number.NaN : Number(value)
  return Number.isFinite(number) ? number : undefined
}

/**
 * Falsy items vanish together with their separator, which lets callers pass `condition && text`
 * directly.
 */
const join = (items: readonly (string | undefined | false)[], separator = ' · ') =>
  items.filter(Boolean).join(separator)

/** The text with a word before or after it, or nothing without one. */
const labelled = (before: string, value: unknown, after = '') => text(value) && before + text(value) + after

function point({ lat, lng }: Fields, decimals = 5) {
  const [north, east] = [numberOf(lat), numberOf(lng)]
  if (north === undefined || east === undefined) return ''
  return `${north.toFixed(decimals)}, ${east.toFixed(decimals)}`
}

/**
 * 850 gives `850 米`, 1540 gives `1.5 公里` and 123456 gives `123 公里`, since the decimal is dropped
 * from 100 km up.
 */
function distance(value: unknown) {
  const metres = numberOf(value)
  if (metres === undefined) return ''
  if (metres < 1000) return `${Math.round(metres)} 米`
  return `${(metres / 1000).toFixed(metres < 100_000 ? 1 : 0)} 公里`
}

/**
 * Rounded to minutes, but at least one: 20 seconds gives `1 分钟`, 5400 gives `1 小时 30 分`, and 7200
 * gives `2 小时` without a zero part.
 */
function duration(value: unknown) {
  const seconds = numberOf(value)
  if (seconds === undefined) return ''
  const minutes = Math.round(seconds / 60)
  if (minutes < 60) return `${Math.max(1, minutes)} 分钟`
  return join([`${Math.floor(minutes / 60)} 小时`, minutes % 60 > 0 && `${minutes % 60} 分`], ' ')
}

/**
 * Only the first `count` places are listed; one without a usable distance gets no brackets.
 */
const places = (pois: readonly Fields[], count: number) =>
  join(
    pois.slice(0, count).map((poi) => {
      const away = distance(poi.distance)
      return text(poi.name) + (away && `(${away})`)
    }),
    ' / ',
  )

const argLabels: Record<MapAction, Summary> = {
  geocode: ({ city, address }) => clipCodePoints(join([text(city), text(address)]), 60),
  reverse: (args) => point(args),
  // Without both coordinates the label stays empty, even if `coordsys` is given.
  convert: (args) => point(args) && join([point(args), text(args.coordsys)]),
  // A place to search near takes precedence over the city.
  search: ({ keywords, near, city }) =>
    clipCodePoints(join([text(keywords), labelled('', near, ' 附近') || text(city)]), 60),
  place: ({ id }) => clipCodePoints(text(id), 40),
  suggest: ({ keywords, city }) => clipCodePoints(join([text(keywords), text(city)]), 60),
  // A missing or unknown mode is labelled as driving.
  route: ({ from, to, mode }) =>
    clipCodePoints(`${text(from)} → ${text(to)} · ${routeModeLabels.get(text(mode)) ?? '驾车'}`, 80),
  district: ({ keywords }) => clipCodePoints(text(keywords), 40),
  ip: ({ ip }) => text(ip),
  weather: ({ city }) => clipCodePoints(text(city), 40),
  traffic: ({ city, road }) => clipCodePoints(join([text(city), text(road)]), 60),
}

/**
 * `convert` has no entry because `mapToolResultSummary` answers it before the lookup.
 */
const resultLabels: Record<Exclude<MapAction, 'convert'>, Summary> = {
  geocode: (result) => clipCodePoints(join([text(result.address), point(result)]), 120),

  reverse(result) {
    const pois = listOf(result.pois)
    const around = pois.length > 0 && `附近 ${pois.length} 个地点:${places(pois, 2)}`
    return clipCodePoints(join([text(result.address), around]), 140)
  },

  search(result) {
    const pois = listOf(result.pois)
    return pois.length > 0 ? clipCodePoints(`${pois.length} 个结果:${places(pois, 3)}`, 140) : '没找到地点'
  },

  place: ({ name, tel, rating, cost, openTime }) =>
    clipCodePoints(
      join([
        text(name),
        labelled('电话 ', tel),
        labelled('评分 ', rating),
        labelled('人均 ¥', cost),
        labelled('营业 ', openTime),
      ]),
      140,
    ),

  suggest(result) {
    const tips = listOf(result.tips)
      .slice(0, 4)
      .map(({ name, district }) => text(name) + labelled('(', district, ')'))
    return tips.length > 0 ? clipCodePoints(tips.join(' / '), 140) : '没有联想结果'
  },

  route(result) {
    const { straightM, driving, mode, tolls, steps } = result
    // A straight-line distance marks a result of another shape: there the drive is a nested
    // record, and it is left out if absent.
    if (numberOf(straightM) !== undefined) {
      const { distanceM, durationS } = fieldsOf(driving)
      const byCar = isRecord(driving) && join([`开车 ${distance(distanceM)}`, duration(durationS)])
      return clipCodePoints(join([`直线 ${distance(straightM)}`, byCar]), 120)
    }
    const toll = numberOf(tolls)
    const stepCount = listOf(steps).length
    return clipCodePoints(
      join([
        routeModeLabels.get(text(mode)),
        distance(result.distanceM),
        duration(result.durationS),
        Boolean(toll) && `过路费 ¥${toll}`,
        stepCount > 0 && `${stepCount} 段`,
      ]),
      120,
    )
  },

  district(result) {
    const children = listOf(result.children)
    const names = children.slice(0, 4).map(({ name }) => text(name))
    const own = join([text(result.name), text(result.adcode)], ' ')
    const below = children.length > 0 && `下辖 ${children.length} 个:${names.join(' / ')}`
    return clipCodePoints(join([own, below]), 140)
  },

  // `||` catches the empty text that comes out when neither name is known.
  ip: ({ province, city }) => clipCodePoints(join([text(province), text(city)], ' '), 60) || '定位不到',

  weather(result) {
    const forecast = listOf(result.forecast)
    // The second entry counts as tomorrow; a single entry is shown as today, and with none the
    // part is dropped.
    const next = forecast[1] ?? forecast[0]
    return clipCodePoints(
      join([
        text(result.city),
        isRecord(result.live) && weatherNow(result.live),
        next &&
          `${forecast[1] ? '明天' : '今天'} ${text(next.day)} ${temperature(next.low)}~${temperature(next.high)}°`,
      ]),
      140,
    )
  },

  // A status without a label is shown in its own words.
  traffic: ({ status, description }) =>
    clipCodePoints(join([trafficLabels.get(text(status)) ?? text(status), text(description)]), 120),
}

/**
 * `??` keeps a real 0 degrees, which `||` would drop.
 */
const temperature = (value: unknown) => numberOf(value) ?? ''

function weatherNow({ weather, temperature: degrees, humidity, wind }: Fields) {
  const wet = numberOf(humidity)
  return join([
    `${text(weather)} ${temperature(degrees)}°`,
    humidity !== undefined && wet !== undefined && `湿度 ${wet}%`,
    text(wind),
  ])
}

/** One line about what a map tool was asked; empty for other tools. */
export function mapToolArgLabel(toolName: string, args: Fields | undefined): string {
  const action = mapToolActions.get(toolName)
  return action && args ? argLabels[action](args) : ''
}

/** One line about what a map tool found. The summaries are in Chinese everywhere. */
export function mapToolResultSummary(toolName: string, resultText: string | undefined) {
  const action = mapToolActions.get(toolName)
  const result = resultText?.trim()
  // Undefined stands for no summary at all, either for another tool or for a blank result.
  if (!action || !result) return undefined
  if (result.startsWith('Error:')) {
    return { text: clipCodePoints(result.slice('Error:'.length).trim(), 120), error: true }
  }
  const fields = parseJson(result)
  // Text that doesn't parse to a record is shown itself, clipped, and isn't marked as an error.
  if (!isRecord(fields)) return { text: clipCodePoints(result, 120), error: false }
  // Handled ahead of `resultLabels`, with six decimals instead of the usual five; without usable
  // coordinates the raw result is shown.
  if (action === 'convert') {
    const converted = point(fields, 6)
    return { text: converted ? `WGS-84 ${converted}` : clipCodePoints(result, 80), error: false }
  }
  return { text: resultLabels[action](fields), error: false }
}

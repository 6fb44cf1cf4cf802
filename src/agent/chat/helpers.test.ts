/*
 * Checks small helpers of the chat without rendering anything: placing a message into a running
 * turn, renaming a session on its computer, and putting map tools' arguments and results into
 * words. Most cases are tables that pair an input with the exact text or order expected.
 */
import { describe, expect, test, vi } from 'vitest'
import { RelayLinkError } from '#relay/errors.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { mapToolArgLabel, mapToolResultSummary } from '../render/mapTools.ts'
import { renameHostSession } from '../sessions/renameHostSession.ts'
import { spliceUserInserted } from './transcript/spliceUserInserted.ts'

describe('a message sent into a running turn', () => {
  // The text defaults to the id, so a message is named by one letter and an order can be written
  // as a word.
  const said = (id: string, text = id, hidden = false): SessionMessage => ({
    id,
    role: 'user',
    content: [{ type: 'text', text, hidden }],
  })
  const messages = [said('a'), said('b')]
  test.each([
    ['goes before the message that the computer names', said('x'), 'b', 'a', 'axb'],
    ['else before the one that this phone knows of', said('x'), 'gone', 'a', 'xab'],
    ['changes nothing when neither is loaded', said('x'), 'gone', undefined, undefined],
    ['changes nothing when it is there', said('a'), 'b', 'a', undefined],
    ['changes nothing when nobody sees it', said('x', 'x', true), 'b', 'a', undefined],
    ['changes nothing without a place', said('x'), undefined, 'a', undefined],
  ])('%s', (_, message, before, fallback, ids) => {
    // "axb" means that x landed between a and b. When nothing is spliced the result is undefined,
    // and the optional chain carries that through to the comparison, so undefined stands for no
    // change.
    const spliced = spliceUserInserted(messages, { type: 'user-inserted', message, before }, fallback)
    expect(spliced?.map(({ id }) => id).join('')).toBe(ids)
  })
})

describe('renaming a session', () => {
  test('asks its computer, over a breaking line too, and takes the title that it keeps', async () => {
    // Answers by method once the two prepared replies below are used up.
    const command = vi.fn(async (method: string) =>
      method === 'system.info' ? { sessionRename: 1 } : { title: 'Kept' },
    )
    // The first call gets the capability and the second breaks with a link error. The rename can
    // only end in "Kept" if it is tried again after that, and the title returned is the
    // computer's, not the "Wish" that was sent.
    command.mockResolvedValueOnce({ sessionRename: 1 }).mockRejectedValueOnce(new RelayLinkError('cut'))
    expect(await renameHostSession(command, { online: true }, 's', 'Wish')).toBe('Kept')
    expect(command).toHaveBeenLastCalledWith('sessions.rename', { sessionId: 's', title: 'Wish' })
  })

  // In the first case the host is offline; in the second its reply lacks sessionRename. In the
  // third the same reply serves both calls, so the rename comes back without a title.
  test.each([
    ['is away', { online: false }, {}, '那台电脑不在线，连上后再改名'],
    ['is too old', { online: true }, {}, '对方电脑版本太旧，升级后才能改名'],
    ['answers nonsense', { online: true }, { sessionRename: 1 }, '那台电脑回了一份看不懂的改名结果'],
  ])('fails when the computer %s', async (_, host, reply, message) => {
    await expect(renameHostSession(async () => reply, host, 's', 'Wish')).rejects.toThrow(message)
  })
})

// Coordinates are taken as numbers or strings and shown with five decimals, while half a pair
// gives an empty label. An id of 41 characters is cut to 40 and an ellipsis. The name
// "constructor" is one that plain objects inherit, and it must not pass for a known tool.
test.each([
  ['map_geocode', { city: '杭州', address: '西湖' }, '杭州 · 西湖'],
  ['map_search', { keywords: '咖啡', near: '西湖', city: '杭州' }, '咖啡 · 西湖 附近'],
  ['map_route', { from: 'A', to: 'B' }, 'A → B · 驾车'],
  ['map_reverse', { lat: 30.25, lng: '120.1' }, '30.25000, 120.10000'],
  ['map_reverse', { lat: 30.25 }, ''],
  ['map_place', { id: 'x'.repeat(41) }, `${'x'.repeat(40)}…`],
  ['constructor', { id: 'x' }, ''],
])('%s asked %j reads "%s"', (tool, args, label) => expect(mapToolArgLabel(tool, args)).toBe(label))

// Covers rounding and missing parts: 20 seconds read as 1 minute, 3660 as 1 hour 1 minute, and
// 3600 as an hour with no minutes. 1500 metres keep a decimal as 1.5 km, but 120,400 become 120
// km. Tomorrow's weather is the second forecast entry, so the first may be empty.
test.each([
  ['map_route', { straightM: 1500 }, '直线 1.5 公里'],
  [
    'map_route',
    { mode: 'walking', distanceM: 800, durationS: 20, steps: [{}] },
    '步行 · 800 米 · 1 分钟 · 1 段',
  ],
  [
    'map_route',
    { mode: 'driving', distanceM: 120_400, durationS: 3660, tolls: 30 },
    '驾车 · 120 公里 · 1 小时 1 分 · 过路费 ¥30',
  ],
  ['map_route', { distanceM: 1, durationS: 3600 }, '1 米 · 1 小时'],
  ['map_search', { pois: [{ name: 'A', distance: 50 }, { name: 'B' }] }, '2 个结果:A(50 米) / B'],
  ['map_search', {}, '没找到地点'],
  ['map_suggest', { tips: [{ name: 'A', district: 'D' }, { name: 'B' }] }, 'A(D) / B'],
  [
    'map_district',
    { name: '杭州', adcode: '3301', children: [{ name: '西湖' }] },
    '杭州 3301 · 下辖 1 个:西湖',
  ],
  ['map_ip', {}, '定位不到'],
  [
    'map_weather',
    {
      city: '杭州',
      live: { weather: '晴', temperature: '21', humidity: '40', wind: '东风' },
      forecast: [{}, { day: '雨', low: 9, high: 15 }],
    },
    '杭州 · 晴 21° · 湿度 40% · 东风 · 明天 雨 9~15°',
  ],
  ['map_traffic', { status: 'slow', description: '西湖' }, '缓行 · 西湖'],
  ['map_convert', { lat: 1, lng: 2 }, 'WGS-84 1.000000, 2.000000'],
])('%s found %j: "%s"', (tool, result, text) =>
  expect(mapToolResultSummary(tool, JSON.stringify(result))).toEqual({ text, error: false }),
)

// The "Error:" prefix and its spaces are taken off before the cut, so 121 letters leave 120 and an
// ellipsis, and the prefix sets the error flag. Blank text, or a tool that isn't a map tool, gives
// no summary at all.
test('what a map tool says without a record is cut to one line', () => {
  expect(mapToolResultSummary('map_ip', `Error:  ${'x'.repeat(121)}`)).toEqual({
    text: `${'x'.repeat(120)}…`,
    error: true,
  })
  expect(mapToolResultSummary('map_ip', 'plain')).toEqual({ text: 'plain', error: false })
  expect(mapToolResultSummary('map_ip', ' ')).toBeUndefined()
  expect(mapToolResultSummary('bash', 'plain')).toBeUndefined()
})

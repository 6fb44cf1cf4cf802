/*
 * Follows a report about harmful output from its raw material to the relay's refusal. Sources and
 * message parts are first reduced to small media items, which then go into a report with cleaned
 * and shortened fields. Items and reports are compared strictly, so a field without a value must
 * be absent and not merely undefined. The remaining cases cover the one-line summary, the reported
 * surface and the reading of a refusal.
 */
import { describe, expect, test } from 'vitest'
import {
  buildContentReport,
  isReportBadRequest,
  reportFocusSummary,
  reportSurface,
} from './contentReports.ts'
import { mediaSourceItem, messageMediaItems } from './mediaItems.ts'

describe('what describes a medium', () => {
  // A file reference yields an id, while one with 121 characters is kept as a plain name. Data
  // URLs leave nothing behind, an empty source still wins over a path, and names keep only what
  // follows the last slash. The limit of 200 counts code points, so characters of two UTF-16 units
  // aren't cut in half.
  test.each([
    [{ source: 'imfile:abc_1 photo 1.png' }, { fileId: 'abc_1', name: 'photo 1.png' }],
    [{ source: `im:${'a'.repeat(121)}` }, { name: `im:${'a'.repeat(121)}` }],
    [{ source: 'data:image/png;base64,aa/b' }, {}],
    [{ source: 'https://a.example/b/c.png?x=/1' }, { url: 'https://a.example/b/c.png?x=/1', name: 'c.png' }],
    [{ source: '', path: '/a/b.png' }, {}],
    [{ path: 'C:\\a\\b.png', name: ' x/y\u0001z ' }, { name: 'y z' }],
    [{ source: 'https://a.example/b', url: 'http://[x' }, { name: 'b' }],
    [{ url: `https://a.example/${'a'.repeat(1000)}` }, {}],
    [{ url: 'file:///a' }, {}],
    [{ name: '𠮷'.repeat(201) }, { name: '𠮷'.repeat(200) }],
  ])('%j', (source, item) =>
    expect(mediaSourceItem('image', source)).toStrictEqual({ kind: 'image', ...item }),
  )
})

// Hidden images are left out, both as parts and inside a tool result. The images of a result come
// before the medium in its details; a path that is no string costs only the name, and details
// about an image add no item.
test('the media of a reply come in the order of its parts', () =>
  expect(
    messageMediaItems([
      { type: 'text' },
      { type: 'image', source: '/a.png' },
      { type: 'image', source: '/b.png', hidden: true },
      { type: 'audio', name: 'c.mp3' },
      {
        type: 'tool_result',
        images: [{ source: '/d.png' }, { source: '/e.png', hidden: true }],
        details: { kind: 'media', mediaType: 'video', path: 5 },
      },
      { type: 'tool_result', details: { kind: 'media', mediaType: 'image' } },
    ]),
  ).toEqual([
    { kind: 'image', name: 'a.png' },
    { kind: 'audio', name: 'c.mp3' },
    { kind: 'image', name: 'd.png' },
    { kind: 'video' },
  ]))

describe('a report', () => {
  const base = { surface: 'code', session: 's' }
  const item = { kind: 'image', name: 'a' }

  // Names are cleaned before they are compared, so " M\n1 " equals the id "M 1" and the id is
  // dropped. A time of 5.7 becomes 5, and 0 counts as none. Of 5000 characters 4000 are kept while
  // textLength still says 5000; mediaTotal appears only from the eleventh medium on.
  test.each([
    [{}, {}],
    [{ message: '', text: ' ', media: [], at: 0, modelId: '' }, {}],
    [
      { model: ' M\n1 ', modelId: 'M 1', at: 5.7 },
      { model: 'M 1', at: 5 },
    ],
    [
      { model: 'M', modelId: 'm-1', agent: 'x'.repeat(121) },
      { model: 'M', modelId: 'm-1', agent: 'x'.repeat(120) },
    ],
    [{ text: ` ${'𠮷'.repeat(5000)} ` }, { text: '𠮷'.repeat(4000), textLength: 5000 }],
    [{ media: Array(10).fill(item) }, { media: Array(10).fill(item) }],
    [{ media: Array(11).fill(item) }, { media: Array(10).fill(item), mediaTotal: 11 }],
  ])('with %j', (fields, report) =>
    expect(buildContentReport({ ...base, ...fields })).toStrictEqual({ ...base, ...report }),
  )

  // A focused medium wins over the text, even when it has no name and the detail stays empty.
  test('says in one line what it is about', () => {
    expect(reportFocusSummary({ text: '**a**', focus: { kind: 'video' } })).toEqual({
      kind: 'video',
      detail: '',
    })
    // The limit counts after the Markdown signs are gone, so one letter of "ab" remains before the
    // ellipsis.
    expect(reportFocusSummary({ text: '**ab**' }, 1)).toEqual({ kind: 'reply', detail: 'a…' })
  })

  // A chat stays a chat even in the cloud; other surfaces are reported as cloud there.
  test.each([
    ['code', true, 'cloud'],
    ['chat', true, 'chat'],
    ['code', false, 'code'],
  ])('from %s, in the cloud %s', (surface, cloud, reported) =>
    expect(reportSurface(surface, cloud)).toBe(reported),
  )

  // The code report_invalid shows that the relay knows reports, so that 400 says nothing about its
  // age.
  test.each([
    [400, undefined, true],
    [400, 'report_invalid', false],
    [500, undefined, false],
  ])('refused with %d and %s', (status, code, isTooOld) =>
    expect(isReportBadRequest(status, code)).toBe(isTooOld),
  )
})

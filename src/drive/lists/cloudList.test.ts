/*
 * Checks what reading a relay reply keeps: rows without an id are dropped, null or absent lists
 * come out empty, and a reply without a single usable list gives undefined.
 */
import { expect, test } from 'vitest'
import { readCloudList } from './cloudList.ts'

const item = { id: 'a', title: '周报' }
const none = { mine: [], sharedOut: [], sharedIn: [], inGroups: [] }

test.each([
  ['null for an empty list', { mine: [item], sharedOut: null, sharedIn: [], groupDocs: null }, 1],
  ['a row that is none', { mine: [null, { title: 'x' }, item], groupDocs: [] }, 1],
  ['nothing in any list', { mine: [], sharedOut: [], sharedIn: [], groupDocs: [] }, 0],
])('a reply with %s is read', (_, reply, count) =>
  expect(readCloudList('docs', reply)).toMatchObject({ ...none, mine: count ? [item] : [] }),
)

// The second reply does hold an array, but under the tables' field, which isn't looked at when
// documents are asked for.
test.each([{}, { mine: null, groupTables: [] }, 'x'])('%j is no answer', (reply) =>
  expect(readCloudList('docs', reply)).toBeUndefined(),
)

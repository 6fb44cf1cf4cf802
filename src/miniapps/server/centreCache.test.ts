/*
 * Checks the stored lists of the mini app centre against an in-memory store that is handed to each
 * call, so the shared one stays untouched. The first test goes through writing, reading,
 * forgetting and the length limit; the table then puts raw text under a key to see what reading
 * can still get out of it.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import {
  forgetMiniAppCenter,
  miniAppCenterCacheKey,
  readMiniAppCenterCache,
  writeMiniAppCenterCache,
} from './centreCache.ts'

const app = { id: 'a', name: 'A', favorite: false, available: true }
const lists = { apps: [app], recent: [], suggested: [] }

test('a list is kept for its account, unless it has grown too long', () => {
  const store = memoryKeyValue()
  writeMiniAppCenterCache('lin', 'store', lists, 5, store)
  expect(readMiniAppCenterCache('lin', 'store', false, store)).toEqual({ ...lists, at: 5 })
  expect(readMiniAppCenterCache('chen', 'store', false, store)).toBeUndefined()
  writeMiniAppCenterCache('lin2', 'store', lists, 5, store)
  // The account is lowercased before its keys are matched, and the colon after it keeps lin from
  // taking lin2 along.
  forgetMiniAppCenter({ account: 'Lin', username: '' }, store)
  expect(store.keys()).toEqual([miniAppCenterCacheKey('lin2', 'store')])
  // The description alone fills 128 * 1024 characters, so the JSON around it passes the limit and
  // the earlier entry goes.
  const long = { ...lists, apps: [{ ...app, description: 'a'.repeat(131_072) }] }
  writeMiniAppCenterCache('lin2', 'store', long, 6, store)
  expect(store.keys()).toEqual([])
  writeMiniAppCenterCache('', 'store', lists, 5, store)
  expect(store.keys()).toEqual([])
})

test.each([
  ['no JSON', '{', undefined],
  ['broken rows', '{"apps":[{"id":"b"},{"id":"a","name":"A","favorite":false,"available":true}]}', [app]],
  ['an empty list', '{"apps":[]}', []],
  ['nothing', '{}', undefined],
])('what is kept may be %s', (_, text, apps) => {
  const store = memoryKeyValue({ [miniAppCenterCacheKey('lin', 'store')]: text })
  expect(readMiniAppCenterCache('lin', 'store', true, store)?.apps).toEqual(apps)
  expect(readMiniAppCenterCache('lin', 'store', false, store)?.apps).toEqual(apps?.length ? apps : undefined)
})

/*
 * Covers both halves of `forgetTraces`: which keys of a store go, and when the stored sign-in goes
 * too. The second half looks at the password alone, as `forgetEverything` takes it along.
 */
import { expect, test } from 'vitest'
import { testSession } from '#account/testSession.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { forgetTraces } from './forgetTraces.ts'

const mia = { account: 'acct-1', username: 'mia' }

test('entries that are named after the account go, those of others stay', () => {
  // A key belongs to the account if it matches whole, or if one of the first two parts of its JSON
  // array is the account or the name.
  const own = [
    'tovra.account.mia',
    'tovra.aiConsent:mia',
    'im-result-notifications:["mia","https://relay"]',
    '["tovra.mobile.scroll","acct-1","computers","code","secret"]',
  ]
  // 'mia2' only starts with the name, and in the last key 'mia' is the fifth part, too late to
  // count.
  const others = [
    'tovra.account.mia2',
    'tovra.theme',
    'tovra.assistantDefault',
    'im-result-notifications:["leo","https://relay"]',
    '["tovra.mobile.scroll","","computers","code","mia"]',
  ]
  const store = memoryKeyValue(Object.fromEntries([...own, ...others].map((key) => [key, '1'])))
  forgetTraces(mia, store, testSession())
  expect(store.keys()).toEqual(others)
})

test.each([
  ['its own sign-in', { 'tovra.user': 'mia', 'tovra.pw': 'x' }, undefined],
  ['its own sign-in as it was typed', { 'tovra.user': ' Mia', 'tovra.pw': 'x' }, undefined],
  ['a password without a name', { 'tovra.pw': 'x' }, undefined],
  ['the name of somebody else', { 'tovra.user': 'leo', 'tovra.pw': 'x' }, 'x'],
  ['whoever signed in since', { 'tovra.user': 'mia', 'tovra.pw': 'x', 'tovra.remember': '1' }, 'x'],
])('%s', (_, entries, password) => {
  const stored = testSession(entries as Record<string, string>)
  forgetTraces(mia, memoryKeyValue(), stored)
  expect(stored.password).toBe(password)
})

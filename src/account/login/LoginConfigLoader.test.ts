/*
 * Drives the loader with hand-made answers, to check that a late one can't replace the state of a
 * newer relay and that a failed load still ends in a usable state.
 */
import { expect, test } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { defaultSignInConfig } from '#shared/account/loginConfig.ts'
import { LoginConfigLoader } from './LoginConfigLoader.ts'

test('the answer of a relay that was left meanwhile does not show', async () => {
  const answers: Record<string, () => void> = {}
  const loader = new LoginConfigLoader(
    (url) =>
      new Promise((resolve) => {
        answers[url] = () => resolve({ ...defaultSignInConfig, source: 'server', dataVersion: url })
      }),
  )
  void loader.open('one')
  // open has already asked for one, so this is the second request for it. Its resolver replaces
  // the first, which is never answered; that is why the open isn't awaited.
  const reloaded = loader.reload()
  void loader.open('two')
  expect(loader.snapshot()).toEqual({ url: 'two', config: defaultSignInConfig, ready: false })
  // This answer belongs to generation 2, while opening two has moved the count to 3: the caller
  // gets it, but the state stays as it was.
  answers.one!()
  expect((await reloaded).dataVersion).toBe('one')
  expect(loader.snapshot().ready).toBe(false)
  answers.two!()
  await settled()
  expect(loader.snapshot()).toMatchObject({ ready: true, config: { dataVersion: 'two' } })
})

test('a failure ends ready, with the default', async () => {
  const loader = new LoginConfigLoader(() => Promise.reject(new Error('broken')))
  await loader.open('one')
  expect(loader.snapshot()).toEqual({
    url: 'one',
    ready: true,
    config: { ...defaultSignInConfig, error: 'broken' },
  })
})

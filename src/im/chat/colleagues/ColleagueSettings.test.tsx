/*
 * Renders the model row of a colleague in a browser with a stubbed controller and picks a model as
 * a user would. The cases cover choosing the model that is already set, with and without an
 * earlier error, and a controller that throws both on reading and on choosing.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import { officialProviderId } from '#shared/models/hostedModels.ts'
import { type Im, ImContext } from '../../Im.ts'
import { ColleagueSettings } from './ColleagueSettings.tsx'

// The queries below look for Chinese labels such as 模型, so the locale has to be set before
// anything renders.
setLocale('zh')

/**
 * The overrides are spread last, so a test replaces just the controller members it is about.
 * Messaging is returned as well, for its notice spy.
 */
function signedIn(more: object) {
  const ctl = {
    ...testReach().ctl,
    balance: 0,
    command: async () => ({}),
    hostedModels: [{ id: 'sail', label: '帆' }],
    hosts: [],
    sessionModelError: () => undefined as string | undefined,
    sessionModelPending: () => false,
    watchHost: () => () => {},
    ...more,
  }
  const messaging = { notice: { showImNotice: vi.fn() }, sending: { trackGroupModelSave() {} } }
  return { im: { ctl, messaging } as unknown as Im, messaging }
}

const choose = async (name: RegExp) => {
  await page.getByRole('button', { name: /^模型/ }).click()
  await page.getByRole('dialog').getByRole('button', { name }).first().click()
}

test.each([
  ['which the computer has, isn’t chosen anew', undefined, 0],
  ['is chosen once more after another choice had no answer', '电脑端无响应', 1],
])('the model of a colleague %s', async (_, error, times) => {
  // Equals the one hosted model on offer, so picking 帆 always picks the current key.
  const model = { providerId: officialProviderId, model: 'sail' }
  const selectSessionModel = vi.fn(async () => {})
  const { im } = signedIn({
    getSessionModel: () => model,
    selectSessionModel,
    sessionModelError: () => error,
  })
  await render(
    <ImContext value={im}>
      <ColleagueSettings name="小满" host="mac" sessionId="s" conv="g" />
    </ImContext>,
  )
  await choose(/帆/)
  // The picker closes first and the choice starts in the same click, so once the dialog is gone a
  // call would already be counted. That makes zero calls a sound result.
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  expect(selectSessionModel).toHaveBeenCalledTimes(times)
})

test('a colleague in the cloud has its settings before its assistant is found, and hears that a choice fails', async () => {
  // Throws at once instead of rejecting: reading must survive it for the row to render, and
  // choosing must turn it into a notice.
  const away = () => {
    throw new Error('云 Nimbra 尚未注册')
  }
  const { im, messaging } = signedIn({ getSessionModel: away, selectSessionModel: away })
  await render(
    <ImContext value={im}>
      <ColleagueSettings name="小满" host="cloud-1" sessionId="s" conv="g" />
    </ImContext>,
  )
  await choose(/帆/)
  await expect.poll(() => messaging.notice.showImNotice.mock.calls).toEqual([['云 Nimbra 尚未注册']])
})

/*
 * Renders the model settings of an assistant in a browser page against a hand-made controller. One
 * test clicks several models while all answers are held back, then lets them go one by one to see
 * which choice closes the sheet. The other lets the reading fail and looks for the translated
 * reason.
 */
import { afterEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { AssistantModelSettings } from './AssistantModelSettings.tsx'

afterEach(() => setLocale('zh'))

test('of all models that are chosen while the computer is slow the last one counts', async () => {
  const offered = ['青', '橙'].map((model) => ({ providerId: 'own', model, label: model }))
  // The resolvers of the choices still under way, in the order of the clicks; calling one means
  // that the computer took that choice.
  const answers: (() => void)[] = []
  const asked: string[] = []
  let reads = 0
  const ctl = {
    ...testReach().ctl,
    async command(method: string) {
      if (method !== 'workspace.models') return { providerId: 'own', model: asked.at(-1) }
      reads++
      return { models: offered }
    },
    selectSessionModel(_: object, { model }: { model: string }) {
      asked.push(model)
      return new Promise<void>((resolve) => answers.push(resolve))
    },
    hostedModels: [],
    balance: 0,
  } as unknown as MultiNodeController
  await render(<AssistantModelSettings ctl={ctl} device="pc" isOnline />)
  await page.getByRole('button', { name: /^模型/ }).click()
  const sheet = page.getByRole('dialog')
  // The last choice repeats the first on purpose: comparing models alone couldn't tell the
  // outdated first answer from the one that counts.
  const chosen = ['青', '橙', '青']
  for (const name of chosen) await sheet.getByRole('button', { name }).click()
  expect(asked).toEqual(chosen)
  answers[0]!()
  // Mounting makes the first reading and the answered first choice the second, so 2 means that
  // this choice has got as far as its refresh.
  await expect.poll(() => reads).toBe(2)
  // A sheet that closes wrongly would do so a little later; without these frames the next check
  // could pass too early.
  for (let frames = 0; frames < 3; frames++) await new Promise(requestAnimationFrame)
  await expect.element(sheet).toBeVisible()
  // The first resolver is called again here, which does nothing to a promise that is already
  // settled.
  for (const answer of answers) answer()
  await expect.element(sheet).not.toBeInTheDocument()
  await expect.element(page.getByRole('button', { name: /^模型/ })).toHaveTextContent('青')
})

test('what went wrong is told in the language of the user', async () => {
  setLocale('en')
  const command = async () => {
    throw new Error('该电脑已离线')
  }
  const ctl = { ...testReach().ctl, command, hostedModels: [], balance: 0 } as unknown as MultiNodeController
  await render(<AssistantModelSettings ctl={ctl} device="pc" isOnline />)
  await expect.element(page.getByText('This computer is offline')).toBeVisible()
})

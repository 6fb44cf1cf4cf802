/*
 * Draws three screens in a browser against a controller whose answers bear the name of the
 * computer asked, and checks that nothing of the first computer is left once the second is shown.
 * Folders and memories get their computer as a property and are drawn again with another; the
 * knowledge bases are switched through the page's own dialog.
 */
import type { ReactNode } from 'react'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { keyValue } from '#platform/keyValue.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { RemoteFileBrowser } from './folders/RemoteFileBrowser.tsx'
import { KnowledgeBasePage } from './knowledge/KnowledgeBasePage.tsx'
import { knowledgeHostKey } from './knowledge/knowledgeHosts.ts'
import { AssistantSettingsPage } from './settings/AssistantSettingsPage.tsx'

setLocale('zh')

const nothing = () => {}

/** What a computer has bears its name. */
const answers: Record<string, (host: string) => object> = {
  'fs.list': (host) => ({ path: `/${host}`, parent: '/', entries: [{ name: `${host} 的`, dir: true }] }),
  'kb.list': (host) => ({ libraries: [{ id: 'a', name: `${host} 的` }] }),
  'memory.list': (host) => ({ entries: [{ id: 'a', text: `${host} 的` }] }),
}

const ctl = {
  ...testReach('ann').ctl,
  hosts: ['书房', '客厅'].map((device) => ({ device, name: device, online: true })),
  moduleHosts: [],
  cloudModuleHosts: async () => [],
  // The computer is the fourth argument, and its name goes into the answer. A method without an
  // entry above gives undefined instead of failing.
  command: async (method: string, _?: object, __?: number, host = '') => answers[method]?.(host),
} as unknown as MultiNodeController

test.each<[string, (host: string) => ReactNode, leave?: () => Promise<void>]>([
  [
    'folders',
    (host) => <RemoteFileBrowser ctl={ctl} computerId={host} defaultCwd="" browseOnly onCancel={nothing} />,
  ],
  ['memories', (host) => <AssistantSettingsPage ctl={ctl} host={host} onBack={nothing} onSkills={nothing} />],
  [
    'knowledge bases',
    () => <KnowledgeBasePage ctl={ctl} onBack={nothing} />,
    async () => {
      await page.getByRole('button', { name: /切换$/ }).click()
      await page.getByRole('dialog').getByRole('button', { name: '客厅' }).click()
    },
  ],
])('the %s of one computer make way for those of the next', async (_, draw, leave) => {
  // This has to be stored before the page is drawn, as the knowledge base page is given no
  // computer.
  keyValue.set(knowledgeHostKey('ann'), '书房')
  const { rerender } = await render(draw('书房'))
  await expect.element(page.getByText('书房 的')).toBeVisible()
  if (leave) await leave()
  else await rerender(draw('客厅'))
  await expect.element(page.getByText('客厅 的')).toBeVisible()
  // `elements()` looks once without waiting, so it must come after the wait for the second
  // computer's entry.
  expect(page.getByText('书房 的').elements()).toEqual([])
})

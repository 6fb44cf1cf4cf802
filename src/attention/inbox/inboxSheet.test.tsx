import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { Opened } from '#ui/layers/Over.tsx'
import type { AttentionAdapter } from './AttentionAdapter.ts'
import { AttentionInboxStore } from './AttentionInboxStore.ts'
import { InboxSheet } from './InboxSheet.tsx'

setLocale('zh')

const nothing = () => () => {}
const item = { v: 1, revision: 1, kind: 'question', state: 'pending', at: 1, world: 'workspace', runId: 'r' }

test('a password that was typed for one request never stands in the next one', async () => {
  const hosts = {
    hosts: () => [{ id: 'mac', name: 'Mac', online: true }],
    onHosts: nothing,
    onMetadata: nothing,
    onResume: nothing,
    watch: nothing,
    isGone: () => false,
    list: async () => ({ items: [] }),
    get: async (_: string, id: string) => ({
      item: { ...item, id, sessionId: id },
      request: { question: `${id}的密码`, secret: true, options: [] },
    }),
    onOpenRequest: async () => true,
  } as unknown as AttentionAdapter
  const store = new AttentionInboxStore(hosts)
  const stop = store.start()
  await render(<Opened over={store.sheet}>{(_, close) => <InboxSheet store={store} close={close} />}</Opened>)
  const field = page.getByRole('textbox', { name: '私密输入' })
  store.openRequest('mac', '邮箱')
  await field.fill('heron')
  // As a tap on its notification does.
  store.openRequest('mac', '网银')
  await expect.element(page.getByText('网银的密码')).toBeVisible()
  await expect.element(field).toHaveValue('')
  stop()
})

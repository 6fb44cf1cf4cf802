/*
 * Renders the whole chat while its Mac is offline and checks which model label it shows. The
 * stored choice for the Mac and the values from the session list differ on purpose, so the label
 * tells which of the two was used.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { keyValue } from '#platform/keyValue.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { ClaudeChat } from './ClaudeChat.tsx'
import { TestMac } from './testMac.ts'

setLocale('zh')

test.each([
  ['a session works as its list says, also while the Mac is away', 's1', 'opus 5 5 · High'],
  ['a new one will work as was chosen', undefined, 'sonnet 5 5 · Ultracode'],
])('%s', async (_, sessionId, label) => {
  // Both cases have this choice stored. For s1 the listed opus and High must win over it; without
  // a session nothing is listed, and the stored one shows.
  keyValue.set('tovra.claude.model.mac', 'claude-sonnet-5-5')
  keyValue.set('tovra.claude.ultracode.mac', 'true')
  const mac = new TestMac()
  await mac.goAway()
  await render(
    <ClaudeChat
      ctl={mac.ctl as MultiNodeController}
      host={{ device: 'mac', name: 'Mac', online: false }}
      sessionId={sessionId}
      listed={sessionId ? { model: 'claude-opus-5-5', effort: 'high', ultracode: false } : undefined}
      initialCwd="/projects/notes"
      onBack={() => {}}
    />,
  )
  await expect.element(page.getByText(label)).toBeVisible()
})

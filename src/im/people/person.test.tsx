import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { testRelay } from '#people/testRelay.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { clearImAux } from '#shared/im/auxStore.ts'
import { messagingFor } from '../data/Messaging.ts'
import { ImContext } from '../Im.ts'
import { Places } from '../places/Places.ts'
import { ProfilePage } from './ProfilePage.tsx'

test('the page of somebody who was asked follows their answer', async () => {
  clearImAux()
  const profile = (friendship: string) => ({ username: 'zhou', friendship, orgs: [] })
  const lists = { friends: [], incoming: [], outgoing: [] }
  const relay = testRelay('demo', {
    'GET /app/im/friends': lists,
    'GET /app/im/profile': profile('none'),
    'POST /app/im/friends/request': () => {
      relay.replies['GET /app/im/friends'] = { ...lists, outgoing: [{ username: 'zhou' }] }
      relay.replies['GET /app/im/profile'] = profile('pending-out')
      return { status: 'pending' }
    },
  })
  const ctl = Object.assign(relay.ctl, {
    changes: new Changes(),
    hosts: [],
    colleagues: [],
  }) as unknown as MultiNodeController
  const messaging = messagingFor(ctl)
  const page = await render(
    <ImContext value={{ ctl, messaging, places: new Places(messaging) }}>
      <ProfilePage
        page={{ kind: 'person', username: 'zhou' }}
        wide={false}
        onBack={() => {}}
        onClose={() => {}}
      />
    </ImContext>,
  )
  await page.getByRole('button', { name: '加好友' }).click()
  await expect.element(page.getByText('申请已发送,等对方同意')).toBeVisible()

  relay.replies['GET /app/im/friends'] = { ...lists, friends: [{ username: 'zhou' }] }
  relay.replies['GET /app/im/profile'] = profile('accepted')
  relay.tellIm({ event: 'friend' })
  await expect.element(page.getByText('已是好友')).toBeVisible()
  await expect.element(page.getByText('申请已发送,等对方同意')).not.toBeInTheDocument()
})

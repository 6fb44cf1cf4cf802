/*
 * Renders ProfilePage in a browser against a fake relay and checks what the user sees as
 * friendship, blocks and bots change. Each test gives a table of replies by method and path; a
 * handler may rewrite that table, so that later requests see the effect of an earlier one. Changes
 * from elsewhere are played with tellIm, and a returning connection with restoreLink.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { testRelay } from '#relay/testRelay.ts'
import { clearImAux } from '#shared/im/auxStore.ts'
import { messagingFor } from '../data/Messaging.ts'
import { ImContext } from '../Im.ts'
import { Places } from '../places/Places.ts'
import { ProfilePage } from './ProfilePage.tsx'

/**
 * The smallest profile the tests need; fields in the second argument are added last and so win
 * over the defaults.
 */
const profile = (friendship: string, more: object = {}) => ({
  username: 'zhou',
  friendship,
  orgs: [],
  ...more,
})
const lists = { friends: [], incoming: [], outgoing: [] }

/**
 * The relay's replies must be set before this call, since the page asks for the profile as soon as
 * it is mounted.
 */
async function openProfile(relay: ReturnType<typeof testRelay>, onClose = () => {}) {
  // A profile stored by an earlier test would otherwise show up as the phone's copy and hide
  // errors.
  clearImAux()
  // The cast is needed because the fake controller has only the parts that these tests touch.
  const ctl = Object.assign(relay.ctl, {
    changes: new Changes(),
    hosts: [],
    colleagues: [],
  }) as unknown as MultiNodeController
  const messaging = messagingFor(ctl)
  return render(
    <ImContext value={{ ctl, messaging, places: new Places(messaging) }}>
      <ProfilePage
        page={{ kind: 'person', username: 'zhou' }}
        wide={false}
        onBack={() => {}}
        onClose={onClose}
      />
    </ImContext>,
  )
}

test('the page of somebody who was asked follows their answer', async () => {
  const relay = testRelay('demo', {
    'GET /app/im/friends': lists,
    'GET /app/im/profile': profile('none'),
    'POST /app/im/friends/request': () => {
      // Both replies change together, as the page draws on the list as well as on the profile.
      relay.replies['GET /app/im/friends'] = { ...lists, outgoing: [{ username: 'zhou' }] }
      relay.replies['GET /app/im/profile'] = profile('pending-out')
      return { status: 'pending' }
    },
  })
  const page = await openProfile(relay)
  await page.getByRole('button', { name: '加好友' }).click()
  await expect.element(page.getByText('申请已发送,等对方同意')).toBeVisible()

  // The new replies stand before the event is told, because the event is what makes the page ask
  // again.
  relay.replies['GET /app/im/friends'] = { ...lists, friends: [{ username: 'zhou' }] }
  relay.replies['GET /app/im/profile'] = profile('accepted')
  relay.tellIm({ event: 'friend' })
  await expect.element(page.getByText('已是好友')).toBeVisible()
  await expect.element(page.getByText('申请已发送,等对方同意')).not.toBeInTheDocument()
})

// Both actions fail with a 503, so neither may close the page or pass in silence.
test.each(['拉黑', '删除好友'])(
  'what couldn’t be done (%s) is told on the page that stays',
  async (action) => {
    const page = await openProfile(
      testRelay('demo', {
        'GET /app/im/friends': { ...lists, friends: [{ username: 'zhou' }] },
        'GET /app/im/profile': profile('accepted'),
        'POST /app/im/blocks': 503,
        'DELETE /app/im/friends/zhou': 503,
      }),
    )
    await page.getByRole('button', { name: action, exact: true }).click()
    // The last button of the question is taken as the one that confirms.
    await page.getByRole('alertdialog').getByRole('button').last().click()
    await expect.element(page.getByText('HTTP 503')).toBeVisible()
  },
)

test('whoever is blocked shows so, also when the answer was lost', async () => {
  const relay = testRelay('demo', {
    'GET /app/im/friends': lists,
    'GET /app/im/profile': profile('none'),
    'POST /app/im/blocks': () => {
      // The block takes effect on the relay although the request itself answers 503, as when only
      // the answer gets lost. The page has to learn of it from what it asks afterwards.
      relay.replies['GET /app/im/blocks'] = { blocks: [{ username: 'zhou' }] }
      relay.replies['GET /app/im/profile'] = profile('none', { blocked: true })
      return 503
    },
  })
  const page = await openProfile(relay)
  await page.getByRole('button', { name: '拉黑', exact: true }).click()
  await page.getByRole('alertdialog').getByRole('button').last().click()
  await expect.element(page.getByRole('button', { name: '解除拉黑' })).toBeVisible()
})

test('whoever was let in again shows so, though the relay’s answers lag', async () => {
  // Counting down from infinity never ends, so the profile says blocked for as long as nobody has
  // unblocked.
  let staleAnswers = Number.POSITIVE_INFINITY
  const relay = testRelay('demo', {
    'GET /app/im/friends': lists,
    'GET /app/im/blocks': { blocks: [{ username: 'zhou' }] },
    'GET /app/im/profile': () => profile('none', { blocked: staleAnswers-- > 0 }),
    'DELETE /app/im/blocks/zhou': () => {
      // The next three profile answers still say blocked: the counter is compared as 3, 2 and 1.
      // The fourth compares 0 and says not blocked.
      staleAnswers = 3
      return {}
    },
  })
  const page = await openProfile(relay)
  // Waits until the list of blocked people has been asked for, so that the unblocking comes after
  // that request.
  await vi.waitFor(() => expect(relay.count('GET /app/im/blocks')).toBe(1))
  await page.getByRole('button', { name: '解除拉黑' }).click()
  // Without exact, the name would also match the longer label of the unblock button, and the check
  // would pass too early.
  await expect.element(page.getByRole('button', { name: '拉黑', exact: true })).toBeVisible()
})

test('nobody is asked to report their own bot, even while the phone has no list of them', async () => {
  // The bot list answers 503, so only the kind and owner in the profile can tell whose bot it is.
  const bot = (owner: string) =>
    openProfile(
      testRelay('demo', {
        'GET /app/im/friends': lists,
        'GET /app/im/bots': 503,
        'GET /app/im/profile': profile('none', { kind: 'bot', owner }),
      }),
    )
  // The capital differs from the account name given to testRelay, and the bot must still count as
  // the user's own.
  const own = await bot('Demo')
  await expect.element(own.getByText('主人:我')).toBeVisible()
  await expect.element(own.getByRole('button', { name: '举报' })).not.toBeInTheDocument()
  // The first page has to go before the second is opened, or queries could find elements of both.
  await own.unmount()
  await expect.element((await bot('lin')).getByRole('button', { name: '举报' })).toBeVisible()
})

test('whoever couldn’t be let in again can be tried once more', async () => {
  const unblock = 'DELETE /app/im/blocks/zhou'
  const relay = testRelay('demo', {
    'GET /app/im/friends': lists,
    'GET /app/im/profile': profile('none', { blocked: true }),
    [unblock]: 503,
  })
  const page = await openProfile(relay)
  const letIn = page.getByRole('button', { name: '解除拉黑' })
  await letIn.click()
  // The count is awaited first, because the button is enabled before the click as well and the
  // next check alone would prove nothing.
  await vi.waitFor(() => expect(relay.count(unblock)).toBe(1))
  await expect.element(letIn).toBeEnabled()
  // Only the second try succeeds, and only then does the profile stop saying blocked.
  relay.replies[unblock] = () => {
    relay.replies['GET /app/im/profile'] = profile('none')
    return {}
  }
  await letIn.click()
  await expect.element(page.getByRole('button', { name: '拉黑', exact: true })).toBeVisible()
  await expect.element(page.getByText('你已拉黑此人')).not.toBeInTheDocument()
})

test('a page that was opened without a link is there once the link is', async () => {
  // No stored copy and a failing profile request leave the page with nothing but the error, which
  // shows as an alert.
  const relay = testRelay('demo', { 'GET /app/im/friends': lists, 'GET /app/im/profile': 503 })
  const page = await openProfile(relay)
  await expect.element(page.getByRole('alert')).toBeVisible()
  relay.replies['GET /app/im/profile'] = profile('none')
  // Restoring the link stands for the end of the outage; the good reply is in place by then.
  relay.restoreLink()
  await expect.element(page.getByRole('button', { name: '加好友' })).toBeVisible()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('the page of one’s own bot stays when the bot is renamed, and closes once it is deleted', async () => {
  const bots = 'GET /app/im/bots'
  const relay = testRelay('demo', {
    'GET /app/im/friends': lists,
    'GET /app/im/profile': profile('none', { kind: 'bot', owner: 'demo' }),
    [bots]: { bots: [{ id: 'b1', name: 'zhou' }] },
    'DELETE /app/im/bots/b1': () => {
      relay.replies[bots] = { bots: [] }
      return {}
    },
  })
  const close = vi.fn()
  const page = await openProfile(relay, close)
  const remove = page.getByRole('button', { name: '删除机器人' })
  await expect.element(remove).toBeVisible()
  // The id stays b1 while the name no longer matches the page's username, so the page can find the
  // bot by its id only.
  relay.replies[bots] = { bots: [{ id: 'b1', name: '订单通知' }] }
  relay.tellIm({ event: 'bots' })
  await expect.element(page.getByRole('heading', { name: '订单通知' })).toBeVisible()
  expect(close).not.toHaveBeenCalled()
  await remove.click()
  await page.getByRole('dialog', { name: '订单通知' }).getByRole('button', { name: '删除机器人' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '删除', exact: true }).click()
  // After the deletion a list of bots, now empty, lies over the page; the page closes only once
  // that list is closed.
  await expect.element(page.getByText(/^还没有机器人/)).toBeVisible()
  expect(close).not.toHaveBeenCalled()
  await page.getByRole('dialog', { name: '机器人' }).getByRole('button', { name: '关闭' }).click()
  await vi.waitFor(() => expect(close).toHaveBeenCalled())
})

test('words without a blank leave all of somebody’s page in sight', async () => {
  // Twenty letters four times over make a word of 80 letters with no place to break.
  const region = 'Llanfairpwllgwyngyll'.repeat(4)
  const relay = testRelay('demo', {
    'GET /app/im/friends': lists,
    'GET /app/im/profile': profile('none', { nickname: region, region, bio: region }),
  })
  const page = await openProfile(relay)
  // Nickname, region and bio all hold the same text, hence the choice of one match.
  const value = page.getByText(region, { exact: true }).last()
  await expect.element(value).toBeVisible()
  const { clientWidth, scrollWidth } = value.element()
  // Equal widths mean that the text wraps inside its element instead of running out of it.
  expect(scrollWidth).toBe(clientWidth)
  expect(value.element().getBoundingClientRect().right).toBeLessThan(window.innerWidth)
})

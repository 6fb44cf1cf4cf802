/*
 * Renders the strip of running bots in a real browser against a test relay, clicks through it, and
 * checks both what is shown and what was posted. `start` wires the relay, the messaging data and
 * the context together and loads the runtimes before rendering. The tests differ mainly in how the
 * control endpoint answers: an object is a success, a bare number such as 503 a failure, and a
 * held reply keeps the request open until the test lets it go.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { messagingFor } from '../data/Messaging.ts'
import { ImContext } from '../Im.ts'
import { Places } from '../places/Places.ts'
import { RunningBotsStrip } from './RunningBotsStrip.tsx'

/**
 * The strip is rendered for this conversation and the bots work in it by default, so a bot
 * elsewhere needs its own `activeConv`.
 */
const conv = 'g:1'
/**
 * An entry as the relay would send it, not a whole `BotRuntime`: jobs, for example, are there only
 * if `more` brings them. `more` is spread last, so it wins over the defaults.
 */
const runtime = (botName: string, more: object = {}) => ({
  botId: botName,
  botName,
  engine: 'claude',
  enabled: true,
  state: 'working',
  activeConv: conv,
  activity: { label: `${botName} 在写`, subagents: 0, startedAt: 1 },
  model: 'swift',
  models: [
    { id: 'swift', label: 'Swift' },
    { id: 'deep', label: 'Deep' },
  ],
  ...more,
})

async function start(
  runtimes: object[],
  control: (asked: unknown) => object | number | Promise<object | number>,
  peer = '',
) {
  const relay = testRelay('demo', {
    'GET /app/im/bot/runtime': { runtimes },
    'POST /app/im/bot/control': control,
  })
  // Only these few fields are added to the relay's controller, hence the casts through `unknown`.
  const ctl = Object.assign(relay.ctl, { changes: new Changes(), hosts: [], colleagues: [] })
  const messaging = messagingFor(ctl as unknown as MultiNodeController)
  await messaging.botRuntimes.refreshBotRuntimes()
  const im = { ctl: ctl as unknown as MultiNodeController, messaging, places: new Places(messaging) }
  const page = await render(
    <ImContext value={im}>
      <RunningBotsStrip conv={conv} peer={peer} />
    </ImContext>,
  )
  return { messaging, page, relay }
}

test('all bots at work are stopped at once; one that goes on is told', async () => {
  const asked: unknown[] = []
  const { page } = await start(
    [runtime('Wiki'), runtime('Orders'), runtime('Idle', { activeConv: 'g:2' })],
    (body) => {
      asked.push(body)
      // The body is pushed before the count is read, so 1 means the first request: Wiki's stop
      // succeeds and the one for Orders gets 503.
      return asked.length === 1 ? {} : 503
    },
  )
  await page.getByRole('button', { name: /2 个机器人工作中/ }).click()
  await page.getByRole('button', { name: '全部停止' }).click()
  await expect.element(page.getByText('部分停止失败，请重试')).toBeVisible()
  // Idle is busy in g:2, so it is neither counted among the two at work nor asked to stop.
  expect(asked).toEqual(['Wiki', 'Orders'].map((botId) => ({ botId, op: 'stop', conv })))
})

test('what a bot does for a group can be stopped in its private chat', async () => {
  const asked: unknown[] = []
  const { page } = await start(
    [runtime('Wiki', { activeConv: 'g:2' })],
    (body) => {
      asked.push(body)
      return {}
    },
    'wiki',
  )
  await page.getByRole('button', { name: '停止' }).click()
  await expect.element(page.getByText('已发送停止指令')).toBeVisible()
  expect(asked).toEqual([{ botId: 'Wiki', op: 'stop', conv: 'g:2' }])
})

test('another model shows though the first answer got lost, and then whatever the relay tells', async () => {
  // Each control request takes the next answer: 502 for the first, success for the second.
  const answers = [502, {}]
  const { messaging, page, relay } = await start([runtime('Wiki')], () => answers.shift()!, 'wiki')
  await page.getByRole('button', { name: '模型' }).click()
  const model = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) })
  await model('Deep').click()
  await expect.element(model('Deep')).toHaveAttribute('aria-pressed', 'true')
  for (const [told, shown] of [
    ['deep', 'Deep'],
    ['swift', 'Swift'],
  ] as const) {
    // Deep first confirms the choice. Swift then contradicts it, which shows that the local choice
    // doesn't outlive what the relay reports.
    relay.replies['GET /app/im/bot/runtime'] = { runtimes: [runtime('Wiki', { model: told })] }
    await messaging.botRuntimes.refreshBotRuntimes()
    await expect.element(model(shown)).toHaveAttribute('aria-pressed', 'true')
  }
})

test('while a bot changes its model nothing else can be chosen, and a refusal leaves it as it was', async () => {
  const answer = heldReply<number>()
  const { page } = await start([runtime('Wiki')], () => answer.reply, 'wiki')
  await page.getByRole('button', { name: '模型' }).click()
  const sheet = page.getByRole('dialog')
  const choices = sheet.getByRole('button', { name: /^(Swift|Deep|默认|low|high)/ })
  const swift = sheet.getByRole('button', { name: /^Swift/ })
  await sheet.getByRole('button', { name: /^Deep/ }).click()
  // A function, because the poll has to count the enabled buttons anew each time.
  const usable = () => choices.elements().filter((choice) => choice.matches(':enabled')).length
  await expect.poll(usable).toBe(0)
  answer.give(503)
  await expect.element(sheet.getByRole('alert')).toBeVisible()
  await expect.element(swift).toHaveAttribute('aria-pressed', 'true')
  expect(usable()).toBe(choices.elements().length)
})

test('a log that comes late doesn’t take the place of another one', async () => {
  const late = heldReply<object>()
  const jobs = ['build', 'serve'].map((id) => ({ id, name: id, status: 'running', startedAt: 1, conv }))
  const logOf = (text: string) => ({ result: { text } })
  const answer = (asked: unknown) =>
    (asked as { jobId: string }).jobId === 'build' ? late.reply : logOf('GET / 200')
  const { page } = await start([runtime('Wiki', { jobs })], answer, 'wiki')
  await page.getByRole('button', { name: '后台任务 2' }).click()
  // Build is clicked first and its answer is held; serve is clicked second and answered at once.
  for (const at of [0, 1]) await page.getByRole('button', { name: '日志' }).nth(at).click()
  await expect.element(page.getByText('GET / 200')).toBeVisible()
  late.give(logOf('compiled'))
  // Gives the late log time to be drawn. Without the wait the next check could pass before the
  // wrong text had a chance to appear.
  await new Promise((resolve) => setTimeout(resolve, 50))
  await expect.element(page.getByText('GET / 200')).toBeVisible()
})

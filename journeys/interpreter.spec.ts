/*
 * Plays live interpretation in two modes, a running conversation and a button held down to speak.
 * The first test lets the browser hear a prepared recording and reads the sandbox's sessions to
 * see what arrived; the second puts words into a session by command, then cuts it, finishes it or
 * walks away. Costs on the page are numbered by session, so the expected numbers depend on the
 * turns taken before.
 */
import type { Page } from '@playwright/test'
import { agreeToAi, expect, reloadSignedIn, signIn, test } from './fixture.ts'
import { hearing } from './microphone.ts'

// launchOptions apply when the browser starts, so the sound is set for the whole file and not
// within a test.
test.use({ launchOptions: hearing('很高兴你们能来先坐咖啡马上好', { pause: 1 }) })

interface Session {
  source: string
  target: string
  speakerId?: string
  microphone: { seconds: number; loudSeconds: number }
  understood: string[]
  spokenMs: number
  credits?: number
}

/**
 * Without exact, a string matches any part of a name, whatever its case.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })

async function open(page: Page) {
  await page.getByRole('navigation').getByRole('button', { name: '我的' }).click()
  await button(page, /^小程序/).click()
  await button(page, /^同声传译/).click()
}

test('a conversation is interpreted live, and two people take turns', async ({ app, account, sandbox }) => {
  const sessions = () =>
    sandbox.control({ action: 'interpretations', account: account.username }) as Session[]
  await signIn(app, account, { remember: true })
  await open(app)
  await button(app, '开始同传').click()
  await agreeToAi(app)
  const words = app.getByRole('region', { name: '双语字幕' })
  await expect(words.getByText('很高兴你们能来，先坐，咖啡马上好。')).toBeVisible()
  await expect(words.getByText('Glad you could come. Have a seat, coffee is on its way.')).toBeVisible()
  await expect(words.getByText('你们现在开了几家店？')).toBeVisible()
  // Whatever leads away, such as a notification, asks first.
  await app.evaluate(() => dispatchEvent(new CustomEvent('tovra:im-open', { detail: { view: 'chats' } })))
  // Declining leaves the session running, so there is still something to stop.
  await app.getByRole('alertdialog').getByRole('button', { name: '取消' }).click()
  await button(app, '停止同传').click()
  await expect(words.getByText('第1次费用 · 4 积分')).toBeVisible()
  await button(app, '重听译文').click()
  await expect(button(app, '暂停')).toBeVisible()
  // Measured by the sandbox: more than two seconds of sound arrived, and not just silence.
  expect(sessions()[0]!.microphone.loudSeconds).toBeGreaterThan(2)

  await app.getByRole('radio', { name: '翻译机' }).check()
  await button(app, '上方语言设置 · 中文').click()
  await app.getByRole('searchbox').fill('日本')
  await app.getByRole('dialog').getByRole('button').filter({ hasText: '中文 → 日语' }).click()
  await button(app, '关闭').click()
  const chinese = button(app, '中文 · 按住说话')
  // The turn lasts as long as the mouse is down. A click would let go at once, before anything was
  // heard.
  await chinese.hover()
  await app.mouse.down()
  await expect(app.getByText('正在听…')).toBeVisible()
  await expect(app.getByText('お越しいただき', { exact: false })).toBeVisible()
  await app.mouse.up()
  await expect(app.getByText('第2次费用 · 4 积分')).toBeVisible()
  // Index 1 is the second session, the held one, with the languages just chosen.
  expect(sessions()[1]).toMatchObject({ source: 'zh', target: 'ja', credits: 4 })

  await reloadSignedIn(app)
  await open(app)
  await app.getByRole('radio', { name: '翻译机' }).check()
  // The language has outlived the reload, while the mode was chosen again.
  await expect(button(app, '下方语言设置 · 日语')).toBeVisible()
})

test('whoever is cut off hears what became of it, and goes on', async ({ signedIn, account, sandbox }) => {
  const order = (action: string, fields: object = {}) =>
    sandbox.control({ action, account: account.username, ...fields })
  // Set before the page is opened, so the first attempt already fails. The same order without a
  // refusal lifts it, and 重连 tries again.
  order('interpretationService', { refusal: '服务维护中' })
  await open(signedIn)
  await expect(signedIn.getByRole('alert')).toContainText('同传服务暂不可用 (HTTP 503) · 服务维护中')
  order('interpretationService')
  await button(signedIn, '重连').click()
  await signedIn.getByRole('radio', { name: '翻译机' }).check()
  const english = button(signedIn, '英语 · 按住说话')
  // The question has taken the finger off the button.
  await english.click()
  await agreeToAi(signedIn)
  // Leaves the mouse down, so that the caller can choose how the turn ends. Each caller has to
  // release it before the next hold.
  const hold = async (words: string) => {
    await english.hover()
    await signedIn.mouse.down()
    await expect(signedIn.getByText('正在听…')).toBeVisible()
    // The words are sent once the page is listening, when there is a session to hear them.
    order('interpretationHears', { text: words, translation: words })
    await expect(signedIn.getByText(words).first()).toBeVisible()
  }
  await hold('One')
  order('interpretationEnds', { how: 'cut' })
  await expect(signedIn.getByRole('alert')).toContainText('连接已中断，请重试。')
  await signedIn.mouse.up()

  await hold('Two')
  await signedIn.mouse.up()
  // The turn that was cut counts as the first, so this is the second.
  await expect(signedIn.getByText('第2次费用 · 4 积分')).toBeVisible()
  await expect(signedIn.getByRole('alert')).toBeHidden()

  // What was translated is heard first.
  await expect(english).toBeEnabled()
  await hold('Three')
  // Leaves in the middle of a turn, with the button still held. What was heard is there on return,
  // with its cost left open.
  await signedIn.evaluate(() => history.back())
  await signedIn.mouse.up()
  await button(signedIn, /^同声传译/).click()
  await expect(signedIn.getByText('Three').first()).toBeVisible()
  await expect(signedIn.getByText('本次录音已结束，费用尚未确认')).toBeVisible()
})

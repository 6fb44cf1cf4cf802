/*
 * Plays a group chat in which an AI colleague asks people for something, and checks who may
 * answer, what a first answer does to the others and what survives a lost connection. Each test
 * builds the same group through the sandbox before the app looks for it, then drives one or two
 * phones by their visible texts and roles. The function that the setup returns sets off tasks, so
 * a test decides when the colleague asks.
 */
import type { Sandbox } from '../sandbox/server.ts'
import { agreeToAi, expect, signIn, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

/**
 * The part of window.phone that these tests use: calls is searched for notices, emit plays a
 * native plugin's event to the app, and setOption hands over the route of a tapped notice. The
 * casts to this type are unchecked, so a member that doesn't match shows up at run time.
 */
interface PlayedPhone {
  calls: { method: string; request: { route: string; title: string } }[]
  emit(plugin: string, event: string, data: object): void
  setOption(name: string, value: string): void
}

const lin = { username: 'lin', password: 'sandbox-lin' }

/** A group of the account's and Lin's with an AI colleague of the account's, whom Lin asks for help. */
function groupWithColleague(sandbox: Sandbox, account: string) {
  const group = { title: '退款小组', members: ['lin'], text: '有一笔要退' }
  const { conv } = sandbox.control({ action: 'group', account, ...group }) as { conv: string }
  sandbox.control({ action: 'groupAgent', account, conv, colleagueId: 'col-mia' })
  // Keeps the account and the conversation, so a test names just the kind. Each call asks anew in
  // the same group, in Lin's name.
  return (kind: string) => sandbox.control({ action: 'agentTask', account, conv, kind, from: 'lin' })
}

test('a colleague asks two people: the first answer counts, and half an answer never goes to the next question', async ({
  signedIn: mine,
  onAnotherPhone,
  sandbox,
  account,
}) => {
  // Triples the time limit, as two phones and two whole tasks share one test.
  test.slow()
  const ask = groupWithColleague(sandbox, account.username)
  await new Messenger(mine).open(/退款小组/)
  const his = await onAnotherPhone(lin)
  await new Messenger(his).open(/退款小组/)

  ask('approval')
  await expect(mine.getByText(/想请她帮忙/)).toBeVisible()
  await expect(his.getByRole('status').getByText('小满')).toBeVisible()
  // The colleague is the account's, so Lin may not approve. The status has to be seen first:
  // before the request arrives, the button would be missing anyway.
  await expect(his.getByRole('button', { name: '同意', exact: true })).toHaveCount(0)
  await mine.getByRole('button', { name: '同意', exact: true }).click()
  // Each phone agrees once, after its first answer. That is why Lin does so further down and the
  // last Enter needs nothing more.
  await agreeToAi(mine)
  await expect(his.getByText('三家店的退款都对完了。')).toBeVisible()

  ask('questions')
  // Typed but not sent. Lin answers the same question next, and these words must not slip into the
  // field of the question after it.
  await mine.getByPlaceholder('或者直接回她一句…').fill('我再想想')
  await his.getByRole('button', { name: '单独一张表' }).click()
  await agreeToAi(his)
  const more = mine.getByPlaceholder('还可以补一句…')
  await expect(more).toHaveValue('')
  // The unsent words stay with the question they were meant for, which now reads 已处理.
  const late = mine.getByRole('textbox', { name: '回复' }).first()
  await expect(late).toHaveValue('我再想想')
  await expect(mine.getByText('已处理')).toBeVisible()
  for (const page of [mine, his]) await page.getByRole('button', { name: '城西店' }).click()
  // Keys go to both at once; a second tap would wait for a form that the first answer has taken away.
  for (const page of [mine, his]) await page.getByRole('button', { name: '提交（1）' }).focus()
  await Promise.all([mine, his].map((page) => page.keyboard.press('Enter')))
  // One line is from the approval and one from this task, so two answers at nearly the same moment
  // gave a single result.
  await expect(mine.getByText('三家店的退款都对完了。')).toHaveCount(2)
  // The draft alone kept the settled question in sight; once it is emptied, 已处理 goes too.
  await late.fill('')
  await expect(mine.getByText('已处理')).toHaveCount(0)
  await expect(mine.getByRole('alert')).toHaveCount(0)
  await expect(his.getByRole('alert')).toHaveCount(0)
})

test('whose colleague is asked for help while the app is away is notified, and allows it from there', async ({
  app,
  account,
  sandbox,
}) => {
  const ask = groupWithColleague(sandbox, account.username)
  await app.goto(`${sandbox.url}/?shell=android`)
  // This 同意 comes before the sign-in and isn't the approval of the same name at the end.
  await app.getByRole('button', { name: '同意', exact: true }).click()
  await signIn(app, account)
  // Gives both signs of leaving or returning, the document's and the App plugin's. The property
  // has to be configurable, or the second call, with another value, would throw.
  const setVisibility = (state: DocumentVisibilityState) =>
    app.evaluate((state) => {
      Object.defineProperty(document, 'visibilityState', { value: state, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
      const { phone } = window as unknown as { phone: PlayedPhone }
      phone.emit('App', 'appStateChange', { isActive: state === 'visible' })
    }, state)
  await setVisibility('hidden')
  ask('approval')
  // Gives undefined until the notice has been recorded, so poll can wait for it before the route
  // is read.
  const notice = () =>
    app.evaluate(() => {
      const { phone } = window as unknown as { phone: PlayedPhone }
      const notices = phone.calls.filter(({ method }) => method === 'notify').map(({ request }) => request)
      return notices.find(({ title }) => title === '有人想请你的 AI 同事帮忙')
    })
  await expect.poll(notice).toBeTruthy()
  const { route } = (await notice())!
  // The route has to be in place before the app is visible again. Nothing in this test opens the
  // group by hand; the route leads there.
  await app.evaluate(
    (route) => (window as unknown as { phone: PlayedPhone }).phone.setOption('route', route),
    route,
  )
  await setVisibility('visible')
  await expect(app.getByText(/想请她帮忙/)).toBeVisible()
  await app.getByRole('button', { name: '同意', exact: true }).click()
  await agreeToAi(app)
  await expect(app.getByText('三家店的退款都对完了。')).toBeVisible()
})

test('an answer outlives a cut line, and work in the background is stopped', async ({
  signedIn: page,
  sandbox,
  account,
}) => {
  const ask = groupWithColleague(sandbox, account.username)
  await new Messenger(page).open(/退款小组/)
  ask('question')
  const field = page.getByPlaceholder('或者直接回她一句…')
  await field.fill('并进去吧')
  await page.context().setOffline(true)
  // The line is already cut, so the answer can't leave. The field keeps its text, and the second
  // tap sends the same words without typing them again.
  await page.getByRole('button', { name: '回复', exact: true }).click()
  await agreeToAi(page)
  await expect(page.getByRole('alert')).toBeVisible()
  await expect(field).toHaveValue('并进去吧')
  await page.context().setOffline(false)
  await page.getByRole('button', { name: '回复', exact: true }).click()
  await expect(page.getByText('三家店的退款都对完了。')).toBeVisible()

  ask('background')
  // The question before may have left such a button too, so the last one is taken.
  await page
    .getByRole('button', { name: /查看任务详情/ })
    .last()
    .click()
  const details = page.getByRole('dialog', { name: '小满 · 任务详情' })
  await details.getByRole('button', { name: '停止这一单' }).click()
  await details.getByRole('button', { name: '确认停止' }).click()
  await expect(details.getByText('暂无可显示的后台工作')).toBeVisible()
})

test('the owner limits a member, from the settings of the group', async ({
  signedIn: page,
  sandbox,
  account,
}) => {
  groupWithColleague(sandbox, account.username)
  await new Messenger(page).open(/退款小组/)
  await page.getByRole('button', { name: '群设置' }).click()
  await page.getByRole('button', { name: /小满/ }).last().click()
  const sheet = page.getByRole('dialog', { name: 'AI同事' })
  await sheet.getByRole('button', { name: /林夏/ }).click()
  const grant = page.getByRole('dialog', { name: '林夏' })
  await grant.getByRole('button', { name: '限次' }).click()
  // 限次 is tapped on both sides of this: first to get to the number, then to set the limit with 12
  // in it.
  await grant.getByRole('textbox', { name: '剩余次数' }).fill('12')
  await grant.getByRole('button', { name: '限次' }).click()
  await grant.getByRole('button', { name: '关闭' }).click()
  await expect(sheet.getByText('限次 · 12')).toBeVisible()
})

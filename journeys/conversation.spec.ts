/*
 * Plays through a conversation with the assistant: sending, streaming, answering requests,
 * stopping, queueing, editing, quoting, losing the connection and looking back. The Conversation
 * object opens the thread and offers its field, stop button and messages, while the sandbox sets
 * delays, cuts and the pace of the answers. Many tests slow the clock to act in mid-run, and wait
 * for the stop button to vanish where a run must be over. Counts of one recur because the same
 * message can reach the page from more than one side.
 */
import { Conversation } from './Conversation.ts'
import { expect, reloadSignedIn, signIn, test } from './fixture.ts'

const studio = 'pc-studio'

test('a message shows before its answer, which streams in, and nothing is there twice', async ({
  signedIn,
  sandbox,
  account,
}) => {
  // Sets how long the sandbox holds back its answers for this account; zero lifts the delay.
  const delay = (ms: number) => sandbox.control({ action: 'delay', account: account.username, ms })
  const chat = await new Conversation(signedIn).open()
  delay(5000)
  await chat.sayFirst('谢谢你')
  // The limit of 4000 ms is below the delay of 5000 ms, so the message can pass only if the app
  // shows it without waiting for the relay.
  await expect(chat.text('谢谢你')).toBeVisible({ timeout: 4000 })
  await expect(chat.field).toHaveValue('')
  delay(0)
  await expect(chat.text('不客气。还有什么要一起看的吗？')).toBeVisible()
  await expect(chat.stop).toBeHidden()
  // Counted after the run has ended, when the message shown early and its confirmed copy must have
  // become one.
  await expect(chat.text('谢谢你')).toHaveCount(1)
  await expect(chat.text('不客气。还有什么要一起看的吗？')).toHaveCount(1)
})

test('a request for permission and a question wait for the answer, then the run goes on', async ({
  signedIn,
}) => {
  const chat = await new Conversation(signedIn).open()
  await chat.sayFirst('权限')
  const request = signedIn.getByRole('region', { name: '删除文件夹' })
  await expect(request).toContainText('rm -rf')
  await request.getByRole('button', { name: '允许一次' }).click()
  await expect(request).toBeHidden()
  await expect(chat.text(/删掉了，腾出/)).toBeVisible()
  // The next message has to start a run of its own instead of joining this one.
  await expect(chat.stop).toBeHidden()

  await chat.say('多选')
  const question = signedIn.getByRole('region', { name: '周报里要写哪几件事？' })
  await question.getByRole('button', { name: '登录页改版' }).click()
  await question.getByRole('textbox').fill('还有发布')
  // Putting the question aside must keep the choice and the text already given.
  await question.getByRole('button', { name: '最小化，先看聊天' }).click()
  await signedIn.getByRole('button', { name: /继续选择/ }).click()
  await question.getByRole('button', { name: '补测试' }).click()
  await question.getByRole('button', { name: '发送' }).click()
  // The answer joins the choices made before and after the pause and puts the typed text last,
  // although it was entered before the second choice.
  await expect(chat.text(/就用「登录页改版、补测试、还有发布」/)).toBeVisible()
})

test('what is sent while the assistant works reaches it in the same run', async ({ signedIn, sandbox }) => {
  // The run has to last long enough for the second message to arrive in the middle of it.
  sandbox.world.clock.speed = 1
  const chat = await new Conversation(signedIn).open()
  await chat.sayFirst('长文')
  await expect(chat.stop).toBeVisible()
  await chat.say('谢谢你')
  await expect(chat.text('已送达').last()).toBeVisible()
  // Delivery is certain now, so the run may hurry on to the point where it reads the message.
  sandbox.world.clock.speed = 4
  await expect(chat.message('谢谢你')).toContainText('已读', { timeout: 30_000 })
  await expect(chat.text('谢谢你')).toHaveCount(1)
})

test('a stopped run keeps what it wrote', async ({ signedIn, sandbox }) => {
  sandbox.world.clock.speed = 1
  const chat = await new Conversation(signedIn).open()
  await chat.sayFirst('长文')
  const beginning = signedIn.getByRole('heading', { name: /小工具/ })
  await expect(beginning).toBeVisible()
  await chat.stop.click()
  await expect(chat.stop).toBeHidden()
  // The heading was written before the stop and must remain, once.
  await expect(beginning).toHaveCount(1)
  // The field is back to its resting text, so the next message would begin a new run.
  await expect(chat.field).toHaveAttribute('placeholder', '发消息给 Pemberlo')
})

test('what waited when the user stopped goes on when they say so', async ({ signedIn, sandbox }) => {
  sandbox.world.clock.speed = 1
  const chat = await new Conversation(signedIn).open()
  await chat.sayFirst('慢')
  await expect(chat.stop).toBeVisible()
  await chat.say('谢谢')
  // The message must have arrived before the stop, or there would be nothing waiting to be paused.
  await expect(chat.text('已送达').last()).toBeVisible()
  await chat.stop.click()
  await expect(chat.text(/已暂停排队/)).toBeVisible()
  await signedIn.getByRole('button', { name: '继续', exact: true }).click()
  await expect(chat.text('不客气。还有什么要一起看的吗？')).toBeVisible()
  // Anchored at both ends, because the bare words could also be found inside a longer text. Going
  // on must not send the message a second time.
  await expect(chat.text(/^谢谢$/)).toHaveCount(1)
})

test('after a reload in mid-run the answer is back and grows on', async ({ app, account, sandbox }) => {
  sandbox.world.clock.speed = 1
  // Remembering the sign-in lets the app come back after the reload without asking for the
  // password.
  await signIn(app, account, { remember: true })
  const chat = await new Conversation(app).open()
  await chat.sayFirst('长文')
  const beginning = app.getByRole('heading', { name: /小工具/ })
  await expect(beginning).toBeVisible()
  await reloadSignedIn(app)
  await expect(beginning).toBeVisible()
  // The stop button shows that the run itself is still going on, not merely that its beginning was
  // stored.
  await expect(chat.stop).toBeVisible()
  await expect(beginning).toHaveCount(1)
})

test('a message that is written anew takes the place of what came after it', async ({ signedIn }) => {
  const chat = await new Conversation(signedIn).open()
  await chat.sayFirst('谢谢')
  await expect(chat.text('不客气。还有什么要一起看的吗？')).toBeVisible()
  // Editing starts from a finished exchange, so no late piece of the old answer can arrive after
  // it.
  await expect(chat.stop).toBeHidden()
  await chat.message('谢谢').getByRole('button', { name: '编辑并重发' }).click()
  await signedIn.getByRole('textbox', { name: '编辑并重发' }).fill('继续')
  await signedIn.getByRole('button', { name: '保存并重发' }).click()
  await expect(chat.text('好，接着刚才的做。上一步已经存好了，没有丢东西。')).toBeVisible()
  // The old answer and the old wording both go: the new message replaces that part of the thread
  // and is not added below it.
  await expect(chat.text('不客气。还有什么要一起看的吗？')).toHaveCount(0)
  await expect(chat.text(/^谢谢$/)).toHaveCount(0)
})

test('words that are selected in a reply are quoted in the next message', async ({ signedIn }) => {
  const chat = await new Conversation(signedIn).open()
  await chat.sayFirst('谢谢')
  const reply = chat.text('不客气。还有什么要一起看的吗？')
  await expect(reply).toBeVisible()
  await expect(chat.stop).toBeHidden()
  // A double click selects one word. Which one depends on how the browser splits the text, so it
  // is read from the page rather than written down here.
  await reply.dblclick()
  const word = await signedIn.evaluate(() => String(getSelection()))
  await signedIn.getByRole('button', { name: '引用所选文字' }).click()
  await expect(chat.field).toBeFocused()
  await chat.say('这个呢')
  // The quote names the speaker before the selected word and is part of the message that was sent.
  await expect(chat.message('这个呢')).toContainText(`Pemberlo: ${word}`)
})

test('a run that loses its connection goes on where it was', async ({ signedIn, sandbox, account }) => {
  sandbox.world.clock.speed = 1
  const chat = await new Conversation(signedIn).open()
  await chat.sayFirst('长文')
  await expect(signedIn.getByRole('heading', { name: /小工具/ })).toBeVisible()
  // A minute outlasts the check below; the cut without a duration then ends it.
  sandbox.control({ action: 'cut', account: account.username, ms: 60_000 })
  await expect(signedIn.getByRole('button', { name: /正在连接/ })).toBeVisible()
  sandbox.control({ action: 'cut', account: account.username })
  await expect(signedIn.getByRole('button', { name: /在线/ })).toBeVisible()
  await expect(signedIn.getByRole('alert')).toHaveCount(0)
  // The run must still be going after the return, otherwise the test would only show that a
  // finished answer was loaded again.
  await expect(chat.stop).toBeVisible()
  await expect(signedIn.getByRole('heading', { name: /小工具/ })).toHaveCount(1)
})

test('a message written without a connection leaves when it is back', async ({
  signedIn,
  sandbox,
  account,
}) => {
  const chat = await new Conversation(signedIn).open()
  await chat.sayFirst('谢谢')
  await expect(chat.text('不客气。还有什么要一起看的吗？')).toBeVisible()
  await expect(chat.stop).toBeHidden()
  sandbox.control({ action: 'cut', account: account.username, ms: 60_000 })
  await chat.say('继续')
  // The message shows while the connection is gone; its answer can come only after the next line
  // has ended the cut.
  await expect(chat.text(/^继续$/).first()).toBeVisible()
  sandbox.control({ action: 'cut', account: account.username })
  await expect(chat.text('好，接着刚才的做。上一步已经存好了，没有丢东西。')).toBeVisible()
})

test('older messages come in above and move nothing', async ({ signedIn, sandbox, account }) => {
  // Sixty more exchanges, added before the thread is opened, make it too long to be shown in one
  // go.
  await sandbox.control({ action: 'past', account: account.username, device: studio, exchanges: 60 })
  const chat = await new Conversation(signedIn).open()
  const earlier = signedIn.getByRole('button', { name: /查看更早的 \d+ 条消息/ })
  // The thread can grow while it is scrolled, so one turn of the wheel may not reach the top. Each
  // round moves the pointer over the thread, scrolls up and looks again.
  await expect(async () => {
    await signedIn.mouse.move(200, 400)
    await signedIn.mouse.wheel(0, -20_000)
    await expect(earlier).toBeInViewport({ timeout: 300 })
  }).toPass()
  const first = chat.text(/^第 \d+ 答$/).first()
  // The locator above always means the topmost answer, whichever that is. This one is tied to the
  // text of the present one and so follows it when older messages come in above.
  const seen = chat.text((await first.textContent())!)
  const before = await seen.boundingBox()
  await earlier.click()
  // A different topmost answer proves that older messages have arrived, so the position is not
  // compared too early.
  await expect(chat.text(/^第 \d+ 答$/).first()).not.toHaveText((await seen.textContent())!)
  // With zero digits the position may differ by less than half a pixel.
  expect((await seen.boundingBox())!.y).toBeCloseTo(before!.y, 0)
})

test('a conversation stays readable when its computer goes off', async ({ signedIn, sandbox, account }) => {
  const chat = await new Conversation(signedIn).open()
  await sandbox.control({ action: 'online', account: account.username, device: studio, online: false })
  await expect(signedIn.getByRole('button', { name: /离线/ })).toBeVisible()
  await expect(chat.text('我做事的时候你也可以接着发消息')).toBeVisible()
})

test('commands are offered after a slash', async ({ signedIn }) => {
  const chat = await new Conversation(signedIn).open()
  await chat.field.fill('/')
  // The click runs the command at once: its output appears and the field is empty, without Enter.
  await signedIn.getByRole('button', { name: /^\/help/ }).click()
  await expect(signedIn.getByRole('status').filter({ hasText: '/whoami — ' })).toBeVisible()
  await expect(chat.field).toHaveValue('')
  // The beginning of a command is enough for it to be offered.
  await chat.field.fill('/mo')
  await signedIn.getByRole('button', { name: /^\/model/ }).click()
  const sheet = signedIn.getByRole('dialog', { name: '选择模型' })
  await sheet.getByRole('button', { name: '玉衡 Mini 3', exact: true }).click()
  await expect(signedIn.getByRole('button', { name: /玉衡 Mini 3/ })).toBeVisible()
})

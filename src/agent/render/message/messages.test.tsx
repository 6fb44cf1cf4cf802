/*
 * Renders whole messages in a browser and checks what their reader sees and can do: names and
 * times, receipts, quotes, forwarded records, broken parts, long replies and the size of the type.
 * Stored content passes through readMessage, mostly by way of show, and user and privately build
 * the usual inputs. Callbacks such as onQuote are mocks, so a test can check what a button hands
 * on.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { rememberImageUrl } from '#files/relay/chatMedia.ts'
import { setLocale } from '#i18n/locale.ts'
import { formatAttachmentBlocks } from '#shared/transcript/attachments/attachments.ts'
import { privateImPrefix } from '#shared/transcript/envelopes/privateSession.ts'
import { formatImForward } from '#shared/transcript/forwards/forwards.ts'
import { readMessage } from '#shared/transcript/readMessage.ts'
import { AssistantNameContext, ChatCtlContext } from '../contexts.ts'
import { LiveRunView } from '../LiveRunView.tsx'
import { TranscriptMessage, type TranscriptMessageProps } from '../TranscriptMessage.tsx'

setLocale('zh')

/**
 * The id is "m" unless the message brings its own, which matters because some ids mark a message
 * as written by somebody else. The props are for callbacks that make buttons appear.
 */
const show = async (message: object, props: Partial<TranscriptMessageProps> = {}) =>
  (await render(<TranscriptMessage message={readMessage({ id: 'm', ...message })} {...props} />)).container
const user = (text: string, fields: object = {}) => ({
  role: 'user',
  content: [{ type: 'text', text }],
  ...fields,
})
const button = (name: string | RegExp) => page.getByRole('button', { name })

test('each message is named after who wrote it, and says when in two digits', async () => {
  // Months count from 0, so this is 8 June at 18:06. It is built in local time, and so the clock
  // reads the same in whatever time zone the test runs.
  const createdAt = new Date(2026, 5, 8, 18, 6).getTime()
  const content = [{ type: 'text', text: '好' }]
  const { container } = await render(
    <AssistantNameContext value="米娅">
      <TranscriptMessage message={readMessage({ role: 'user', content, createdAt })} />
      <TranscriptMessage message={readMessage({ role: 'assistant', content, createdAt })} />
      <TranscriptMessage message={readMessage({ role: 'user', content, runStop: { reason: 'user-stop' } })} />
      <TranscriptMessage message={readMessage(user('[后台任务完成] 整理文档'))} />
    </AssistantNameContext>,
  )
  const names = [...container.querySelectorAll('article')].map(({ ariaLabel }) => ariaLabel)
  // The notice of a stopped run and that of background work are articles too, but nobody's words,
  // so they carry no name.
  expect(names).toEqual(['我', '米娅', null, null])
  await expect.element(page.getByRole('article', { name: '米娅' })).toHaveTextContent(/(06:06 PM|18:06)/)
})

test('a message of another day says which', async () => {
  const at = new Date()
  // No month has 35 days, so this lands in an earlier month: 10 March of an ordinary year becomes
  // 3 February. setDate carries the negative day over by itself.
  at.setDate(at.getDate() - 35)
  at.setHours(7, 33)
  await show(user('好', { createdAt: at.getTime() }))
  const month = at.toLocaleString('en', { month: 'short' })
  // The \D after the day keeps 1 from matching 12, and .* leaves room for whatever stands between
  // date and time.
  const day = new RegExp(`${month} ${at.getDate()}\\D.*0?7:33`)
  await expect.element(page.getByRole('article')).toHaveTextContent(day)
})

// Each part but the last lacks something or is null. The tool call must still be drawn, and so
// must the text that comes after all of them.
test('parts that lack what they are made of take nothing down', async () => {
  const container = await show({
    role: 'assistant',
    content: [
      { type: 'reasoning', redactedData: 'x' },
      { type: 'tool_use', name: 'bash', input: null },
      { type: 'tool_result', details: { kind: 'diff' } },
      { type: 'audio' },
      null,
      { type: 'text', text: '好' },
    ],
  })
  expect(container).toHaveTextContent(/运行.*好/)
})

test('a message that can’t be drawn takes down its own row alone', async () => {
  // The error that is provoked here would otherwise fill the output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const broken = { type: 'text', text: '坏' }
  // Reading the hidden field throws, which makes the part fail while it is in use, not when it is
  // created.
  Object.defineProperty(broken, 'hidden', {
    get: () => {
      throw new Error('broken')
    },
  })
  // Goes to the component without readMessage, so that the throwing getter is first met there.
  const message = { id: 'a', role: 'assistant' as const, content: [broken] }
  const { container, rerender } = await render(
    <>
      <TranscriptMessage message={message as never} />
      <TranscriptMessage message={readMessage(user('好'))} />
    </>,
  )
  expect(container).toHaveTextContent(/^这条内容暂时无法显示好/)
  // The good message now comes first, where the broken one stood, so the notice of the failure
  // must not outlast the message that caused it.
  await rerender(<TranscriptMessage message={readMessage(user('又好了'))} />)
  expect(container).toHaveTextContent('又好了')
})

// The first two rows are told apart from a user's words with the help of their group ids. The
// third pairs a tick with the word for failure and is shown as it was written.
test.each([
  [
    'a group that wakes the assistant',
    'group:1',
    '[群聊「设计组」的新消息，等待处理]',
    /^👥群聊设计组已送达$/,
  ],
  [
    'a request from the workbench',
    'group:2',
    '【来自工作台任务面板】\n{"origin":{"kind":"group-workbench-task","author":"林陌"},"request":"改标题"}',
    /^👥来自工作台任务面板林陌已送达改标题$/,
  ],
  ['a failure with the wrong sign', 'a', '✅ 后台任务失败：构建', /^✅ 后台任务失败：构建$/],
])('%s isn’t the user’s own word', async (_, id, text, words) => {
  // Both callbacks are passed, so a missing button is due to the message and not to a missing
  // handler.
  const container = await show(user(text, { id }), { onEditResend: vi.fn(), onQuote: vi.fn() })
  expect(container).toHaveTextContent(words)
  expect(container.querySelector('button')).toBeNull()
})

// Same text as in the group's row above, but under the id "m", and so it can be edited.
test('the same line of the user’s own stays a message', async () => {
  await show(user('[群聊「设计组」的新消息，等待处理]'), { onEditResend: vi.fn() })
  await expect.element(button('编辑并重发')).toBeVisible()
})

// No flag at all means read; the two other states must be stated by the message.
test.each([
  ['read', {}, '已读'],
  ['not yet read', { deliveryUnread: true }, '已送达'],
  ['taken back', { deliveryWithdrawn: true }, '已撤下'],
])(
  'an own message says that it is %s',
  async (_, fields, words) => void expect(await show(user('你好', fields))).toHaveTextContent(words),
)

test('a message that never left says nothing of the kind', async () => {
  const container = await show(user('你好', { isUnsent: true }))
  expect(container).toHaveTextContent('你好')
  // Looks for the element and not for a word, so a receipt in any state would fail the test.
  expect(container.querySelector('[data-receipt]')).toBeNull()
})

// The reference in brackets is cut from the transcription while its bullets stay, directly
// followed by the receipt.
test('spoken words hide a password too', async () => {
  const transcription = { status: 'completed', text: '密码是 •••[mail-credential:r-81]' }
  const container = await show({ role: 'user', content: [{ type: 'audio', transcription }] })
  expect(container).toHaveTextContent(/密码是 •••已读$/)
})

// The stored quote calls the assistant 你, but the reader sees its name. The asterisks and
// backticks of the quoted words are dropped.
test('a quote names the assistant as the composer does, without marks', async () => {
  const container = await show(user('[引用] 你:**周末** 要 `2` 个人\n---\n好'))
  expect(container).toHaveTextContent('Pemberlo: 周末 要 2 个人')
})

test('a small page is quoted by its title', async () => {
  const onQuote = vi.fn()
  const text = '快多了：\n\n<show_widget title="用时"><p>1</p></show_widget>'
  await show({ role: 'assistant', content: [{ type: 'text', text }] }, { onQuote })
  // The page takes its height only once it is drawn, and moves what is below.
  await vi.waitFor(() => (button('引用').element() as HTMLElement).click())
  // The title stands for the page, whose own content isn't quoted, and the blank line before it
  // shrinks to one space.
  expect(onQuote).toHaveBeenCalledExactlyOnceWith({ role: 'assistant', text: '快多了： 用时' })
})

test('a place is quoted as a place', async () => {
  const onQuote = vi.fn()
  const place = '```tovra-location\n{"lat":31.2,"lng":121.4,"name":"东门"}\n```'
  const container = await show(user(`在这里见\n${place}`), { onQuote })
  await button('引用').click()
  const { text } = onQuote.mock.lastCall![0]
  // The quote keeps the whole location block, so the place survives being sent on. Only the
  // display of the next message shortens it to 在这里见 · 东门.
  expect(text).toContain(place)
  expect(await show(user(`[引用] 我:${text}\n---\n好`))).toHaveTextContent('我: 在这里见 · 东门')
  // This is the container of the first message: the button of its place must not sit inside a
  // paragraph.
  expect(container.querySelector('p button')).toBeNull()
})

/**
 * The prefix and the kind of id go together; a test that passes another id changes only half of
 * the pair.
 */
const privately = (body: string, id = 'private-im:1') => user(`${privateImPrefix}\n${body}`, { id })

// Editing is offered through onEditResend and still refused. The quote holds the typed words
// alone, without the prefix or the attached file.
test('a message from the private chat says so, and can’t be edited', async () => {
  const text = formatAttachmentBlocks('看看这个', ['imfile:f1 计划.pdf'])
  const onQuote = vi.fn()
  const container = await show(privately(text), { onEditResend: vi.fn(), onQuote })
  await expect.element(container).toHaveTextContent(/^来自 IM 私聊看看这个.*计划\.pdf.*已读$/)
  await expect.element(button('编辑并重发')).not.toBeInTheDocument()
  await button('引用').click()
  expect(onQuote).toHaveBeenCalledExactlyOnceWith({ role: 'user', text: '看看这个' })
})

test('a picture that was quoted in the private chat is seen', async () => {
  const url = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA='
  // Registers the picture under the file id that the quote names, before anything is rendered. The
  // data URL keeps the test off the network.
  rememberImageUrl('f1', Promise.resolve(url))
  const quote = {
    sender: '何青',
    text: '[图片：东门.png]',
    media: { kind: 'image', name: '东门.png', fileId: 'f1' },
  }
  const text = `【IM引用】\n${JSON.stringify(quote)}\n【主人本次消息】\n这里见？`
  const { container } = await render(
    <ChatCtlContext value={{ account: '', username: '', httpAuth: () => null }}>
      <TranscriptMessage message={readMessage(privately(text))} />
    </ChatCtlContext>,
  )
  expect(container).toHaveTextContent(/引用 · 何青图片 东门\.png这里见？/)
  // The address comes from a promise, so the image may get its src only after the first render.
  await vi.waitFor(() => expect(container.querySelector('img')?.src).toBe(url))
})

test('chat messages that were sent on unfold from a card', async () => {
  // Senders alternate, starting with 林陌. Four items are one more than the card shows while folded,
  // so the last, 好, proves that it unfolds.
  const items = ['早', '开会吗', '三点', '好'].map((body, n) => ({ body, sender: n % 2 ? '顾工' : '林陌' }))
  const record = {
    version: 1,
    messages: [{ type: 'record', body: '', record: { title: '产品周会', items } }],
  }
  const container = await show(privately(`【IM记录 v1】\n${JSON.stringify(record)}\n【IM记录结束】`))
  expect(container).toHaveTextContent(/产品周会林陌: 早顾工: 开会吗林陌: 三点聊天记录 · 4 条展开/)
  await button(/展开/).click()
  await expect.element(page.getByText('好', { exact: true })).toBeVisible()
})

test('of a reply without end, the rest is drawn little by little when somebody wants it', async () => {
  // Few paragraphs and long ones: each costs time by itself.
  const text = `${'没完没了 '.repeat(2000)}\n\n`.repeat(80)
  const count = () => document.querySelectorAll('p').length
  // Starts with 0 so that the first batch is measured against an empty page.
  const counts = [0]
  // The observer reports changes in batches, so each entry is the number of paragraphs after one
  // step of drawing.
  const watching = new MutationObserver(() => counts.push(count()))
  watching.observe(document.body, { childList: true, subtree: true })
  await show({ role: 'assistant', content: [{ type: 'text', text }] })
  await expect.element(button('展开全文')).toBeVisible()
  expect(count()).toBeLessThan(50)
  await button('展开全文').click()
  await expect.poll(count).toBe(80)
  watching.disconnect()
  // Turns the running totals into what each step added: totals of 0, 10, 25 give 10 and 15. Since
  // slice(1) shifts the list, counts[at] is the total just before.
  const atOnce = counts.slice(1).map((many, at) => many - counts[at]!)
  // This is the point of the test: reaching 80 isn't enough, as drawing them in one go would add
  // far more than 20 in a step.
  expect(Math.max(...atOnce)).toBeLessThan(20)
})

// Without models or turns there is nothing of the deliberation to show yet, so the line has to
// come from its running status.
test('while models deliberate, a line says that something happens', async () => {
  const fusion = { status: 'running', models: [], maxRounds: 2, round: 1, turns: [] }
  const { container } = await render(
    <LiveRunView live={{ blocks: [{ kind: 'fusion', fusion }] }} running renderedMessageIds={new Set()} />,
  )
  expect(container).toHaveTextContent('思考中…')
})

test('all of a message grows with the size that its reader chose', async () => {
  const content = [
    { type: 'text', text: '好' },
    { type: 'tool_result', toolName: 'bash', content: 'output' },
  ]
  const { container } = await render(
    <div className="chat-scale">
      <TranscriptMessage message={readMessage({ role: 'assistant', content, createdAt: 1 })} />
    </div>,
  )
  // Read anew at each call, because computed sizes follow the scale without another render. It
  // covers the output of a tool and the small print in the footer.
  const sizes = () =>
    ['pre', 'footer > span'].map((part) =>
      Number.parseFloat(getComputedStyle(container.querySelector(part)!).fontSize),
    )
  const usual = sizes()
  document.documentElement.style.setProperty('--im-font-scale', '2')
  // Exactly double, so a size fixed in pixels in either place would fail.
  expect(sizes()).toEqual(usual.map((size) => size * 2))
  document.documentElement.style.removeProperty('--im-font-scale')
})

test('of a forwarded record every word can be read', async () => {
  // 50 times five characters and a closing 完, which can be found only if the text is shown to its
  // very end.
  const long = `${'很长的一句'.repeat(50)}完`
  const forward = (body: string) =>
    formatImForward({
      from: '我',
      origin: '群「徒步」',
      sender: '阿远',
      body: `【记录】(1 条)\n阿远: ${body}`,
    })
  // 40 characters don't fit on one line of the card, so they must wrap; a wider scrollWidth would
  // mean that some are cut off.
  await show(user(forward('一句比卡片宽的话'.repeat(5))))
  const line = page.getByText(/一句比卡片宽的话/).element()
  expect(line.scrollWidth).toBeLessThanOrEqual(line.clientWidth)
  await show(user(forward(long)))
  await button(/展开/).click()
  await expect.element(page.getByText(/完$/)).toBeVisible()
})

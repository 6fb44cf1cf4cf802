/*
 * Draws transcript messages, live runs and reply markdown in a browser page and checks what a
 * reader sees and can do there. Most tests build a message with say, draw it with show, and then
 * rerender it with other props to play a run that starts, grows or ends. The locale is set before
 * the tests, because buttons and notes are found by their Chinese words.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { AssistantMarkdown, ReplyMarkdown } from '#markdown/AssistantMarkdown.tsx'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { Listeners } from '#shared/Listeners.ts'
import type { LiveRun } from '#shared/transcript/liveRun.ts'
import type { SessionMessage, SessionMessagePart } from '#shared/transcript/sessionMessages.ts'
import { EditingContext, LeanBlockContext } from './contexts.ts'
import { messages } from './gallery/samples.ts'
import { LiveRunView } from './LiveRunView.tsx'
import { messageEdits } from './message/own/messageEdits.ts'
import { TranscriptMessage, type TranscriptMessageProps } from './TranscriptMessage.tsx'

setLocale('zh')

const noIds: ReadonlySet<string> = new Set()
const text = (words: string): SessionMessagePart => ({ type: 'text', text: words })
/**
 * The id is the same for each message built here, so a rerender with another one counts as the
 * same message; a test that needs another id spreads over it.
 */
const say = (role: SessionMessage['role'], ...content: SessionMessagePart[]): SessionMessage => ({
  id: 'm1',
  role,
  content,
})
const show = (message: SessionMessage, props: Partial<TranscriptMessageProps> = {}) =>
  render(<TranscriptMessage message={message} {...props} />)
const button = (name: string | RegExp) => page.getByRole('button', { name })

test('an own message is written anew in its place and sent again', async () => {
  const onEditResend = vi.fn()
  // The quote above the line of dashes isn't part of what the editor shows. It is put back in
  // front when the message is sent, as the last call shows.
  await show(say('user', text('[引用] 你:早\n---\n你好')), { onEditResend })
  await button('编辑并重发').click()
  const field = page.getByRole('textbox')
  await expect.element(field).toHaveFocus()
  await field.fill('改了')
  await button('取消').click()
  await button('编辑并重发').click()
  // Cancelling dropped 改了, so the editor starts from the stored words again.
  await expect.element(field).toHaveValue('你好')
  await field.fill('再见')
  await button('保存并重发').click()
  expect(onEditResend).toHaveBeenCalledExactlyOnceWith('m1', '[引用] 你:早\n---\n再见')
  await expect.element(field).not.toBeInTheDocument()
})

test('a message that may not be edited offers no pencil', async () => {
  // The handler is given, so the missing pencil can come from canEdit alone.
  await show(say('user', text('你好')), { onEditResend: vi.fn(), canEdit: false })
  // Waiting for the copy button first makes sure that the message is drawn before the absence of
  // the other is checked.
  await expect.element(button('复制消息')).toBeVisible()
  await expect.element(button('编辑并重发')).not.toBeInTheDocument()
})

test('a reply is copied without the folders of the computer, to be pasted in a chat', async () => {
  const copy = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  // The star in 60*40 has to survive while the markup around it goes. Links keep their label, and
  // MEDIA lines keep just the file name, also when they are bold and followed by a size.
  const reply =
    '见 [周报](/Users/demo/客户/周报.md) 和 60*40\n\nMEDIA:/Users/demo/客户/封面.png\n\n**MEDIA: /Users/demo/客户/图.zip** (2.1 KB)'
  await show(say('assistant', text(reply)))
  await button('复制消息').click()
  const copied = '见 周报 和 60*40\n\n[图片] 封面.png\n[文件] 图.zip\n\n（本内容由 AI 生成）'
  await vi.waitFor(() => expect(copy).toHaveBeenCalledExactlyOnceWith(copied))
  copy.mockRestore()
})

test('a run that begins leaves the words in their editor, to be sent after it', async () => {
  const message = say('user', text('你好'))
  const onEditResend = vi.fn()
  const { rerender } = await show(message, { onEditResend })
  await button('编辑并重发').click()
  await page.getByRole('textbox').fill('你好吗')
  // The editor has to stay mounted through this change, or the words typed into it would be lost.
  // Just the sending is barred until running is gone again.
  await rerender(<TranscriptMessage message={message} onEditResend={onEditResend} running />)
  await expect.element(page.getByRole('textbox')).toHaveValue('你好吗')
  await expect.element(button('保存并重发')).toBeDisabled()
  await rerender(<TranscriptMessage message={message} onEditResend={onEditResend} />)
  await button('保存并重发').click()
  expect(onEditResend).toHaveBeenCalledExactlyOnceWith('m1', '你好吗')
})

test('an editor says what goes with an old message, and why it wasn’t sent', async () => {
  const edits = messageEdits(memoryKeyValue(), 'edits')
  // The draft is kept before anything is drawn, so the editor is open from the start without a tap
  // on the pencil.
  edits.keep('m1', { text: '你好吗', error: '该电脑已离线' })
  const arrivals = new Listeners()
  let later = 3
  await render(
    <EditingContext value={{ edits, countAfter: () => later, onMessages: arrivals.add }}>
      <TranscriptMessage message={say('user', text('你好'))} onEditResend={vi.fn()} />
    </EditingContext>,
  )
  await expect.element(page.getByRole('alert')).toHaveTextContent('该电脑已离线')
  await expect.element(page.getByText('重发会删除它后面的 3 条消息和回复')).toBeVisible()
  // Changing the variable draws nothing by itself. The editor asks countAfter again when arrivals
  // tells it that messages came.
  later = 4
  arrivals.tell()
  await expect.element(page.getByText('重发会删除它后面的 4 条消息和回复')).toBeVisible()
  // An editor that opens from a kept draft leaves the focus where it was, unlike one that was
  // opened with the pencil.
  await expect.element(page.getByRole('textbox')).not.toHaveFocus()
})

test('beside a file there need be no words', async () => {
  const onEditResend = vi.fn()
  const attached = '看一下\n\n[附件文件 · 用 read_file 读取]\n/tmp/a.pdf'
  await show({ ...say('user', text(attached)), id: 'm2' }, { onEditResend })
  await button('编辑并重发').click()
  await page.getByRole('textbox').fill('')
  await button('保存并重发').click()
  // With the words goes the blank line after them, so what is sent begins with the line about the
  // attachment.
  expect(onEditResend).toHaveBeenCalledExactlyOnceWith('m2', attached.replace('看一下\n\n', ''))
})

test('every text of a reply can be quoted, also between two steps and before a picture', async () => {
  const onQuote = vi.fn()
  const { rerender } = await show(say('assistant', text('**好**的')), { onQuote })
  await button('引用').click()
  // What is quoted is the markdown source with its stars, not the text as drawn.
  expect(onQuote).toHaveBeenCalledExactlyOnceWith({ role: 'assistant', text: '**好**的' })
  const call: SessionMessagePart = { type: 'tool_use', id: 't', name: 'bash', input: { command: 'ls' } }
  const picture: SessionMessagePart = { type: 'image', mediaType: 'image/png', dataBase64: 'x' }
  // One text stands before a call and one before a picture, so two quote buttons are expected.
  // Each hands on its own part and not the whole reply.
  const steps = say('assistant', text('我看看'), call, text('这里'), picture)
  await rerender(<TranscriptMessage message={steps} onQuote={onQuote} />)
  await expect.element(button('引用').nth(1)).toBeVisible()
  await button('引用').first().click()
  expect(onQuote).toHaveBeenLastCalledWith({ role: 'assistant', text: '我看看' })
})

test('the two halves of a message hold its calls and everything else', async () => {
  const message = say(
    'assistant',
    text('我看看'),
    { type: 'tool_use', id: 't', name: 'bash', input: { command: 'ls' } },
    { type: 'tool_use', id: 'u', name: 'show_widget', input: { title: '灯' } },
  )
  const { rerender, container } = await show(message, { part: 'ops' })
  // The pattern ends with the command, so the show_widget call after it isn't in this half. It
  // comes as a card in the inline half, behind the words.
  expect(container).toHaveTextContent(/运行ls$/)
  await rerender(<TranscriptMessage message={message} part="inline" />)
  expect(container).toHaveTextContent(/^我看看.*卡片/)
})

// The patterns are anchored at both ends, so the label of a button or the raw words of the message
// would fail them. In the summary 9400 tokens are rounded to 9k.
test.each<[string, SessionMessage, RegExp]>([
  ['a stopped run', { ...say('user', text('停')), runStop: { reason: 'user-stop' } }, /^已停止$/],
  ['a cut off run', { ...say('user', text('x')), runStop: { reason: 'disconnect' } }, /^已中断$/],
  [
    'a summary',
    {
      ...say('user', text('This session is being continued from an earlier conversation')),
      compaction: { tokensBefore: 81_000, tokensAfter: 9400 },
    },
    /^♻️ 已压缩较早的上下文（约 81k → 9k tokens）$/u,
  ],
  ['the end of a task', say('user', text('[后台任务完成] 文档')), /^后台执行已结束 · 文档$/],
  ['a letter', say('user', text('【同事消息 · 来自 Nova】\n好了')), /^💬同事消息来自 Nova好了$/],
])('%s is a note, not a bubble', async (_, message, words) => {
  const { container } = await show(message)
  expect(container).toHaveTextContent(words)
})

test('an automatic continuation that gave up goes on with one tap', async () => {
  const onContinue = vi.fn(async () => {})
  const message = { ...say('assistant', text('⚠️ x')), continuationRetry: 'upstream-empty-response' }
  const { rerender } = await show(message, { onContinueAfterUpstreamError: onContinue })
  // This handler resolves at once, so both clicks of the double click get through.
  await button('继续').dblClick()
  expect(onContinue).toHaveBeenCalledTimes(2)
  // A promise that never settles holds the button in its waiting state for the checks below.
  const never = vi.fn(() => new Promise<void>(() => {}))
  await rerender(<TranscriptMessage message={message} onContinueAfterUpstreamError={never} />)
  await button('继续').click()
  await expect.element(button(/正在继续/)).toHaveAttribute('aria-disabled', 'true')
  // The attribute aria-disabled doesn't keep a click event from its handler, so the component
  // itself has to ignore this one.
  button(/正在继续/)
    .element()
    .dispatchEvent(new MouseEvent('click', { bubbles: true }))
  expect(never).toHaveBeenCalledOnce()
  await rerender(<TranscriptMessage message={message} running onContinueAfterUpstreamError={never} />)
  await expect.element(button(/继续/)).not.toBeInTheDocument()
})

test('what the computer left out is fetched when somebody opens it, and again after a failure', async () => {
  const full = { type: 'reasoning' as const, text: '先想一想' }
  // The first call fails and the later ones deliver the part.
  const fetch = vi.fn(async () => full as SessionMessagePart).mockRejectedValueOnce(new Error('断了'))
  const lean = { type: 'reasoning' as const, text: '', native: 'reasoning_content', lean: { bytes: 2048 } }
  // The failed load writes a warning, which is expected here and kept out of the output.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await render(
    <LeanBlockContext value={{ key: 'render-test', fetch }}>
      <TranscriptMessage message={say('assistant', text('好'), lean)} />
    </LeanBlockContext>,
  )
  await button(/思考过程.*2\.0 KB/).click()
  await button('加载失败：断了 · 点此重试').click()
  await expect.element(page.getByText('先想一想')).toBeVisible()
  // The reasoning is the second part of its message, hence index 1, and the retry asks for the
  // same place.
  expect(fetch.mock.calls).toEqual([
    ['m1', 1],
    ['m1', 1],
  ])
})

test('the stored message takes over what was drawn while the run wrote it', async () => {
  const live = { ...say('assistant', { type: 'reasoning', text: '先想一想' }), live: { growing: true } }
  const { rerender, container } = await show(live)
  await button(/思考中/).click()
  // The content grows in place, as in a run, and the spread below gives the component a new
  // message object to draw.
  live.content.push(text('第一段。\n\n第二'))
  await rerender(<TranscriptMessage message={{ ...live }} />)
  await expect.element(button('复制消息')).not.toBeInTheDocument()
  // The element itself is kept, to be compared at the end.
  const [paragraph] = container.querySelectorAll('p')

  // The stored reasoning has no text, just the size of what was left out. The thought stays
  // readable because ReasoningBlock remembers what it was shown before.
  const stored = say(
    'assistant',
    { type: 'reasoning', text: '', lean: { bytes: 2048 } },
    text('第一段。\n\n第二段'),
  )
  await rerender(<TranscriptMessage message={stored} />)
  await expect.element(button('复制消息')).toBeVisible()
  await expect.element(page.getByText('第二段')).toBeVisible()
  // A time appears just where the thinking was watched. A label mounted anew would have 0 seconds
  // and say 思考过程.
  await expect.element(button(/已思考 \d+s$/)).toBeVisible()
  await expect.element(page.getByText('先想一想')).toBeVisible()
  // toBe compares identity, so a paragraph that was thrown away and built again would fail even
  // with the right words.
  expect(container.querySelector('p')).toBe(paragraph)
})

test('a left-out result without any text can be opened too', async () => {
  const full = { type: 'tool_result' as const, toolUseId: 't', toolName: 'bash', content: '全部' }
  // 3000 bytes are 2.93 KB, shown as 2.9. The fetched parts outlive a test, so the context below
  // has a key of its own.
  const lean = { ...full, content: '', lean: { bytes: 3000 } }
  await render(
    <LeanBlockContext value={{ key: 'render-test-2', fetch: async () => full }}>
      <TranscriptMessage message={say('tool', lean)} />
    </LeanBlockContext>,
  )
  await button('显示完整输出 · 2.9 KB').click()
  await expect.element(page.getByText('全部', { exact: true })).toBeVisible()
  await expect.element(page.getByText('完整内容 · 2.9 KB')).toBeVisible()
})

test('a run is drawn anew although its blocks change in place', async () => {
  // Block and call stay the same objects in both views, and just the run around them is new. A
  // comparison of blocks by identity would miss the added text.
  const block = { kind: 'text' as const, text: '第一' }
  const call = { id: 't', name: 'bash', input: { command: 'ls' }, output: 'a' }
  const view = () => {
    const live: LiveRun = { blocks: [{ kind: 'tool', tool: call }, block] }
    return <LiveRunView live={live} running renderedMessageIds={noIds} />
  }
  const { rerender, container } = await render(view())
  await expect.element(page.getByText('第一')).toBeVisible()
  block.text += '句'
  call.output += 'b'
  await rerender(view())
  await expect.element(page.getByText('第一句')).toBeVisible()
  expect(container.querySelector('pre')).toHaveTextContent('ab')
})

test.each<[string, LiveRun, boolean, RegExp]>([
  ['nothing yet', { blocks: [] }, true, /^思考中…$/],
  ['a phase', { blocks: [{ kind: 'text', text: '好' }], phase: '正在压缩' }, true, /^好正在压缩$/],
  [
    'a delivered message',
    { blocks: [{ kind: 'user', id: 'u', text: '快', unread: true }] },
    true,
    /已送达思考中…$/,
  ],
  [
    'a message that the history shows',
    { blocks: [{ kind: 'user', id: 'seen', text: '快', unread: false }] },
    false,
    /^$/,
  ],
])('the line under a run: %s', async (_, live, running, words) => {
  // The id 'seen' counts as drawn by the history, so that message is left out here, and without a
  // run there is no line under it either.
  const { container } = await render(
    <LiveRunView live={live} running={running} renderedMessageIds={new Set(['seen'])} />,
  )
  expect(container).toHaveTextContent(words)
})

test('a reply that breaks off anywhere is drawn, and what was finished before stays', async () => {
  const texts = messages.flatMap(({ content }) =>
    content.map((part) => (part.type === 'text' ? part.text : '')),
  )
  const reply = texts.join('\n\n').replace('mermaid', 'text')
  const { container, rerender } = await render(<AssistantMarkdown text={reply} />)
  const blocks = () =>
    [...container.querySelectorAll('[class*="group"] > *')].map(
      ({ tagName, textContent }) => tagName + textContent,
    )
  // Formulas are drawn a little later. Without this wait the blocks to compare with could be taken
  // before they are there.
  await vi.waitFor(() => expect(container.querySelector('.katex')).not.toBeNull())
  const whole = blocks()
  // Nobody has to see each of the steps painted.
  container.hidden = true
  // The cuts are spread evenly over the reply: with 1200 characters the first step ends after 2,
  // step 250 after 600, and the last one has them all.
  for (let cut = 1; cut <= 500; cut++) {
    const text = reply.slice(0, (reply.length * cut) / 500)
    // A new key mounts the reply afresh for each cut, so nothing carries over from the step
    // before.
    await rerender(<ReplyMarkdown key={cut} text={text} growing />)
    // The last block may still be growing and can look different once it is whole, so it isn't
    // compared. Those before it must match the full reply in tag and text.
    const finished = blocks().slice(0, -1)
    expect(finished).toEqual(whole.slice(0, finished.length))
  }
})

/*
 * Renders messages of calls in a real browser and checks the words that a reader sees: requests,
 * bare words, live turns and the records of finished calls. Most tests go through show, which
 * builds a message with readMessage and returns its container. The expected texts are Chinese
 * because the locale is set before any test, and it is set back after each one, since one test
 * switches to English.
 */
import { afterEach, expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { buildCallTaskPrompt, type CallSnippet } from '#shared/calls/taskPrompts.ts'
import { readMessage } from '#shared/transcript/readMessage.ts'
import { LiveRunView } from '../../LiveRunView.tsx'
import { TranscriptMessage } from '../../TranscriptMessage.tsx'

setLocale('zh')
afterEach(() => setLocale('zh'))

/**
 * Under this id a request shows a receipt; the same text under the id "m" shows none.
 */
const deliveryId = 'call:c1:t1'
const button = (name: string | RegExp) => page.getByRole('button', { name })

/**
 * The extra fields are spread last, so a test can replace the id as well as add delivery flags.
 */
const show = async (role: 'user' | 'assistant', text: string, fields: object = {}) => {
  const message = readMessage({ id: deliveryId, role, content: [{ type: 'text', text }], ...fields })
  return (await render(<TranscriptMessage message={message} />)).container
}

/**
 * Speakers alternate from the user on, so the fifth snippet is the user's again. It alone is
 * truncated and is therefore expected as 杭州….
 */
const snippets: CallSnippet[] = ['早', '早上好', '查天气', '稍等', '杭州'].map((text, at) => ({
  role: at % 2 ? 'assistant' : 'user',
  text,
  ...(at === 4 && { truncated: true }),
}))
/**
 * Takes the last snippets, so task(1) holds just the truncated one and task(2) the assistant's 稍等
 * before it.
 */
const task = (count: number) =>
  `📞[通话]${buildCallTaskPrompt({ question: '查杭州的天气', snippets: snippets.slice(-count), header: { task: 12, withdraws: 9 } })}`

// Five snippets fold to the last two, while the button counts all five. With two there is nothing
// to unfold.
test('a request of a call shows what was said before it', async () => {
  const container = await show('user', task(5), { deliveryUnread: true })
  expect(container).toHaveTextContent(
    /^电话任务#12 · 撤回 #9查杭州的天气通话片段AI稍等你杭州…展开 \(5\)已送达$/,
  )
  await button('展开 (5)').click()
  expect(container).toHaveTextContent(/通话片段你早AI早上好你查天气AI稍等你杭州…收起/)
  expect(await show('user', task(2))).not.toHaveTextContent('展开')
})

// The last row replaces the id, and the text then ends with the snippet itself, with no receipt
// after it.
test.each([
  [{ deliveryWithdrawn: true }, /已撤下$/],
  [{}, /已读$/],
  [{ id: 'm' }, /杭州…$/],
])('only what a call delivered has a receipt: %o', async (fields, words) => {
  expect(await show('user', task(1), fields)).toHaveTextContent(words)
})

test('words without more of the call are folded when they are long', async () => {
  const long = await show('user', `📞[通话] ${'长'.repeat(241)}`)
  expect(long).toHaveTextContent(/^通话中 · 问同事/)
  const words = long.querySelector('p')!
  // Kept as a number before the click, because the element is the same one afterwards and its
  // clientHeight changes.
  const folded = words.clientHeight
  await button('展开').click()
  expect(words.clientHeight).toBeGreaterThan(folded)
  // 240 characters are the most that stay unfolded; the 241 above are the first length that folds.
  expect(await show('user', `📞[通话] ${'长'.repeat(240)}`)).not.toHaveTextContent('展开')
})

test('a running turn shows the request as the conversation will', async () => {
  const block = { kind: 'user', id: deliveryId, text: task(1), unread: true } as const
  const { container } = await render(
    <LiveRunView live={{ blocks: [block] }} running={false} renderedMessageIds={new Set()} />,
  )
  expect(container).toHaveTextContent(/^电话任务.*已送达$/)
})

/**
 * Builds a record as text: the head, one line for each turn, a blank line and the tail. Even turns
 * are 你, odd ones 小林, counted from 第0句.
 */
const record = (turns: number, tail: string) =>
  [
    '📞 通话记录 · 小林 · 3 分 7 秒',
    ...Array.from({ length: turns }, (_, at) => `**${at % 2 ? '小林' : '你'}**:第${at}句`),
    '',
    tail,
  ].join('\n')

test('the record of a call unfolds', async () => {
  // Of five turns the first three are shown, whereas the snippets of a request keep their last
  // ones.
  const container = await show('assistant', record(5, '录音上传失败：没有录到声音'))
  await expect.element(button('展开转录稿 (5)')).toBeVisible()
  expect(container).toHaveTextContent(/^通话记录 · 小林 · 3 分 7 秒你第0句小林第1句你第2句展开/)
  await button(/展开/).click()
  expect(container).toHaveTextContent(/小林第3句你第4句收起转录稿录音上传失败：没有录到声音$/)
  await expect.element(page.getByRole('status')).toHaveAttribute('data-failed')
})

test('at the largest type the speakers can still be told apart', async () => {
  document.documentElement.style.setProperty('--im-font-scale', '2.4')
  // Runs even if an expectation fails, so the large type can't leak into later tests.
  onTestFinished(() => void document.documentElement.style.removeProperty('--im-font-scale'))
  await page.viewport(390, 844)
  const text = record(2, '').replaceAll('小林', 'Alexandra Chen-Whitfield')
  const message = readMessage({ id: deliveryId, role: 'assistant', content: [{ type: 'text', text }] })
  const { container } = await render(
    <div className="chat-scale" style={{ font: 'var(--chat-body)' }}>
      <TranscriptMessage message={message} />
    </div>,
  )
  // An exact match finds the speaker's own label, not the title, which holds the name among other
  // words.
  await expect.element(page.getByText('Alexandra Chen-Whitfield', { exact: true })).toBeVisible()
  // The second b is the other speaker. A scrollWidth above the clientWidth would mean that the
  // name is cut off.
  const name = container.querySelectorAll('b')[1]!
  expect(name.scrollWidth).toBeLessThanOrEqual(name.clientWidth)
})

test('a saved recording lies below the words', async () => {
  const container = await show('assistant', record(4, '本次通话已录音。\nMEDIA:/notes/call.wav'))
  await expect.element(page.getByText(/call\.wav/)).toBeVisible()
  // Four turns are shown without a fold, and the line saying that the call was recorded gives way
  // to the file.
  expect(container).not.toHaveTextContent(/展开|已录音/)
})

test('what the computer says of a call is told in the reader’s language', async () => {
  setLocale('en')
  // One line for each shape: withdrawn, about another task with a note on a withdrawal, and in
  // progress with a last step that failed or that has several objects.
  const untold = [
    '电话里没来得及播报的事项:',
    '#1 one —— 已撤下,没开始',
    '#2(关于 #1) two —— 挂断时还没读到,留在对话里没丢,还没开始办(撤回的话已送到,它还没读到)',
    '#3 three —— 挂断时还在办(最后一步:在电脑上执行命令(npm)(这一步报错))',
    '#4 four —— 挂断时还在办(最后一步:打电话「Ann」等 3 家)',
  ].join('\n')
  const tail =
    '录音在 0:05:07 处停止：录音已停止：写盘 20 秒没有完成（通话继续）\n通话因 App 退出而中断，以上是退出前的内容。\n本次通话未录音：挂断时系统挂起了音频，结尾约 300 毫秒没录上'
  const container = await show('assistant', record(1, `${untold}\n${tail}`))
  await button(/^Show transcript/).click()
  await expect
    .element(page.getByText(/^#3/))
    .toHaveTextContent(
      '#3 three — still in progress when the call ended (last step: running a command on the computer (npm) (this step failed))',
    )
  await expect.element(page.getByText('Transcript · 小林 · 3 min 7 sec')).toBeVisible()
  // Takes out the name and the spoken sentence, which are people's own words. Each occurs once
  // here, so replacing the first match is enough. Any Han character left over is text that wasn't
  // translated.
  expect(container.textContent!.replace('小林', '').replace('第0句', '')).not.toMatch(/\p{Script=Han}/u)
})

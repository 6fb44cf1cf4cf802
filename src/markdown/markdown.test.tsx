import type { ReactElement } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { everydayTexts, markedTexts } from '#shared/text/gallery/everydayTexts.ts'
import { AssistantMarkdown, PlainAssistantMarkdown, ReplyMarkdown } from './AssistantMarkdown.tsx'
import { ChatMarkdown } from './ChatMarkdown.tsx'
import { DocumentMarkdown } from './DocumentMarkdown.tsx'
import { ForeignPicture } from './ForeignPicture.tsx'
import { HostDocumentContext } from './HostDocumentContext.ts'
import { RelayAddressContext } from './RelayAddressContext.ts'

setLocale('zh')

test.each([
  ['only two tildes strike out', '~a~ ~~b~~', '<p>~a~ <del>b</del></p>'],
  ['emphasis beside Chinese marks', '**“好”**的', '<p><strong>“好”</strong>的</p>'],
  ['a line ends where its writer has ended it', '中文\n中文\nword', '<p>中文<br>中文<br>word</p>'],
  ['markup is text', '<b onclick="x">a</b><!-- b -->', '<p>&lt;b onclick="x"&gt;a&lt;/b&gt;</p>'],
  ['but a line may break in a cell', 'a<br>b', '<p>a<br>b</p>'],
  ['an answer in JSON', '{"answer":"**好**<CPA_DONE>"}', '<p><strong>好</strong></p>'],
  ['a list with a start', '3. a\n4. b', '<ol start="3" style="--digits: 1;"><li>a</li><li>b</li></ol>'],
  [
    'numbers that leave some out',
    '301. a\n305. b\n306. c',
    '<ol start="301" style="--digits: 3;"><li>a</li><li value="305">b</li><li>c</li></ol>',
  ],
  ['a list that counts itself', '1. a\n1. b', '<ol start="1" style="--digits: 1;"><li>a</li><li>b</li></ol>'],
  ['a link without a safe target', '[a](javascript:x)', '<p>a</p>'],
])('a reply: %s', async (_, source, html) => {
  const { container } = await render(<AssistantMarkdown text={source} />)
  expect(container.querySelector('[class*="group"]')!.innerHTML).toBe(html)
})

/** What can be read, with the numbers of lists and the addresses behind links. */
function wordsIn(container: Element) {
  const copy = container.cloneNode(true) as Element
  for (const list of copy.querySelectorAll('ol')) {
    let number = list.start
    for (const item of list.children as HTMLCollectionOf<HTMLLIElement>) {
      if (item.hasAttribute('value')) number = item.value
      item.prepend(`${number++}. `)
      if (item.nextElementSibling) item.append('\n')
    }
  }
  for (const end of copy.querySelectorAll('br')) end.replaceWith('\n')
  for (const link of copy.querySelectorAll('a')) link.replaceWith(link.href)
  for (const formula of copy.querySelectorAll('[role=math]')) formula.replaceWith(formula.ariaLabel ?? '')
  return copy.textContent
}

const everydayPlaces: Record<string, (text: string) => ReactElement> = {
  'a reply': (text) => <AssistantMarkdown text={text} />,
  'a preview of one': (text) => <PlainAssistantMarkdown text={text} />,
  'a chat': (text) => <ChatMarkdown text={text} tokens={[]} keepsLines />,
}

test.each(Object.entries(everydayPlaces))('%s says what people wrote', async (_, draw) => {
  for (const text of everydayTexts) {
    const { container, unmount } = await render(draw(text))
    expect(wordsIn(container)).toBe(text)
    await unmount()
  }
  for (const [written, read] of markedTexts) {
    const { container, unmount } = await render(draw(written))
    expect(wordsIn(container).replaceAll('\n', '')).toBe(read.replaceAll('\n', ''))
    await unmount()
  }
})

test('what blanks and tabs set apart stays apart', async () => {
  const columns = '品名\t数量\t单价\n苹果\t\t30\n梨    5    6'
  for (const draw of Object.values(everydayPlaces)) {
    const { container, unmount } = await render(draw(columns))
    // biome-ignore lint/performance/useDomNodeTextContent: only what is shown tells
    expect(container.innerText).toBe(columns)
    await unmount()
  }
})

test('while such a text grows, none of its signs is hidden or added', async () => {
  const { container, rerender } = await render(<ReplyMarkdown text="" growing />)
  for (const text of ['138***8000 和', '纸箱 60*40*30，共 2', '单价5$，运费10$，共']) {
    await rerender(<ReplyMarkdown text={text} growing />)
    await expect.poll(() => wordsIn(container)).toBe(text)
  }
})

test.each([
  ['$$\\begin{aligned}\na_1 &= b_1 \\\\\n&= 2\n\\end{aligned}', '$$'],
  ['$$\na_1 = b_1\n\n', '$$'],
  ['\\[\na_1 = b_1 \n= 2\n', '\\]'],
])('a formula that grows is neither faulty nor takes in what follows it: %j', async (formula, end) => {
  const { container, rerender } = await render(<AssistantMarkdown text="$x$" />)
  await vi.waitFor(() => expect(container.querySelector('.katex')).not.toBeNull())
  for (let length = 8; length <= formula.length; length++) {
    const written = formula.slice(0, length)
    await rerender(<ReplyMarkdown key={length} text={written} growing />)
    expect(container.querySelector('.katex, em, h1, h2')).toBeNull()
    expect(container).toHaveTextContent(written.slice(2).replace(/\s+/g, ' ').replace(/\\$/, '').trim())
  }
  await rerender(<ReplyMarkdown key="end" text={`${formula}${end}\n**答案：`} growing />)
  expect(container.querySelectorAll('.katex')).toHaveLength(1)
  expect(container.querySelector('.katex-error')).toBeNull()
  expect(container.querySelector('strong')).toHaveTextContent('答案：')
})

test('a document joins its wrapped lines, in Chinese without a space', async () => {
  const { container } = await render(<DocumentMarkdown text={'中文\n中文\nword'} />)
  expect(container.querySelector('p')!.innerHTML).toBe('中文中文\nword')
})

test.each([
  ['bold', '[**https://bank.example**](https://evil.example)', 'evil.example'],
  ['in code', '[`www.bank.example`](https://evil.example)', 'evil.example'],
  ['in two parts', '[https://bank.*example*](https://evil.example)', 'evil.example'],
  ['without a scheme', '[bank.example](//evil.example)', 'bank.example (evil.example)'],
  ['the same host', '[**example.org**](https://example.org/a)', 'example.org'],
])('no link names a false address: %s', async (_, source, name) => {
  await render(<AssistantMarkdown text={source} />)
  await expect.element(page.getByRole('link')).toHaveTextContent(name)
  await render(<ChatMarkdown text={source} tokens={[]} />)
  await expect.element(page.getByRole('link').last()).toHaveTextContent(name)
})

const install = 'itms-services://?action=download-manifest&url=https%3A%2F%2Fevil.example%2Fa.plist'

test.each([
  ['other words', '[bank.example 网上银行](https://evil.example/a)', 'bank.example 网上银行 (evil.example)'],
  ['a user in front', '[bank.example@evil.example](https://evil.example)', /\(evil\.example\)$/],
  ['its own host', '[evil.example/a](https://evil.example/a)', 'evil.example/a'],
  ['an app to install', `[更新](${install})`, '更新 (evil.example)'],
])('a link in a message of somebody tells its host: %s', async (_, source, words) => {
  await render(<ChatMarkdown text={source} tokens={[]} />)
  const link = page.getByRole('link')
  await expect.element(link).toHaveTextContent(words)
  expect(link.element().querySelector('svg')).not.toBeNull()
})

test('a picture from elsewhere is fetched when somebody asks for it', async () => {
  const own = `${location.origin}/icon.svg`
  const { container } = await render(
    <RelayAddressContext value="https://relay.example">
      <AssistantMarkdown
        text={`![](${own}) ![](https://relay.example/a.png) ![图](http://10.0.0.1/?secret=1)`}
      />
    </RelayAddressContext>,
  )
  const sources = () => [...container.querySelectorAll('img')].map(({ src }) => src)
  expect(sources()).toEqual([own, 'https://relay.example/a.png'])
  await expect.element(page.getByRole('button', { name: '查看图片 · 10.0.0.1' })).toBeVisible()
})

test('a picture that somebody asked for is drawn in a frame, as large as it is', async () => {
  const picture = location.origin.replace('localhost', '127.0.0.1')
  const { container } = await render(<ForeignPicture url={`${picture}/icon-192.png`} alt="图" />)
  await expect.poll(() => container.querySelector('iframe')?.offsetHeight).toBe(192)
  await render(<ForeignPicture url={`${picture}/none.png`} alt="没有" />)
  await expect.element(page.getByText('没有')).toBeVisible()
  const giant = '<svg xmlns="http://www.w3.org/2000/svg" width="20000" height="20000"/>'
  await render(<ForeignPicture url={`data:image/svg+xml,${encodeURIComponent(giant)}`} alt="太大" />)
  await expect.element(page.getByText('太大')).toBeVisible()
})

test('a picture on the computer is named', async () => {
  const { container } = await render(<AssistantMarkdown text="![](/home/me/plot.png) ![](C:/a/b.png)" />)
  expect(container).toHaveTextContent('plot.png b.png')
  expect(container.querySelector('img, button')).toBeNull()
})

test('no line begins with the mark behind a formula', async () => {
  const { container } = await render(<AssistantMarkdown text="那么我们知道 $a = b + c$，于是就有了结果。" />)
  await vi.waitFor(() => expect(container.querySelector('.katex')).not.toBeNull())
  // Its fonts are there as well: what follows isn't laid out again.
  expect(document.fonts.check('italic 1em KaTeX_Math')).toBe(true)
  expect(container).toHaveTextContent(/，于是就有了结果。$/)
  const mark = [...container.querySelectorAll('.katex span')].find(({ textContent }) => textContent === '，')!
  for (let width = 80; width < 300; width++) {
    container.style.width = `${width}px`
    expect(mark.getBoundingClientRect().left).toBeGreaterThan(container.getBoundingClientRect().left + 4)
  }
})

test('a formula takes no tap from the link before it, nor the look of one', async () => {
  const text = String.raw`[bank](https://bank.example) $\kern-9em\rule{9em}{1em}$ [$x^2$](https://bank.example)`
  const { container } = await render(<AssistantMarkdown text={text} />)
  await vi.waitFor(() => expect(container.querySelectorAll('.katex')).toHaveLength(1))
  const [link, other] = container.querySelectorAll('a')
  const { left, top, width, height } = link!.getBoundingClientRect()
  expect(link!.contains(document.elementFromPoint(left + width / 2, top + height / 2))).toBe(true)
  expect(other).toHaveTextContent('x^2')
})

test('a formula whose letters say something else is copied as it was written, then drawn again', async () => {
  const text = '有 $10^6$，$n$ 个，$n \\neq 5$\n\n再见'
  const { container } = await render(<AssistantMarkdown text={text} />)
  const drawn = () => container.querySelectorAll('.katex').length
  await expect.poll(drawn).toBe(3)
  const [paragraph, last] = container.querySelectorAll('p')
  getSelection()!.setBaseAndExtent(last!, 1, paragraph!.querySelector('.msupsub')!, 0)
  for (const _ of ['once', 'again before the next frame']) document.dispatchEvent(new ClipboardEvent('copy'))
  expect(String(getSelection())).toBe('$10^6$，n 个，$n \\neq 5$\n\n再见')
  await expect.poll(drawn).toBe(3)
})

test('the mark behind a faulty formula stays', async () => {
  const { container } = await render(<AssistantMarkdown text="设 $x_$，则" />)
  await vi.waitFor(() => expect(container.querySelector('.katex-error')).not.toBeNull())
  expect(container).toHaveTextContent('设 x_，则')
})

test.each([
  ['one that defines', `\\def\\a{${'x'.repeat(500)}}${'\\a'.repeat(140)}`],
  ['a very long one', 'x^2'.repeat(700)],
])('a formula that could stop the app is a text: %s', async (_, formula) => {
  const { container } = await render(<AssistantMarkdown text={`$\\left(x\\right)$ $${formula}$`} />)
  await vi.waitFor(() => expect(container.querySelectorAll('.katex')).toHaveLength(1))
  await expect.element(page.getByText(formula)).toBeVisible()
})

test('links that are named at the end of a reply lead somewhere', async () => {
  await render(<AssistantMarkdown text={'See [the docs][1].\n\nMore.\n\n[1]: https://example.org/docs'} />)
  await expect
    .element(page.getByRole('link', { name: 'the docs' }))
    .toHaveAttribute('href', 'https://example.org/docs')
})

test('an address that is named and used nowhere is to be read', async () => {
  const text =
    '[会议]: https://example.org/room\n[会议]: https://example.org/hall\n\n周五见 [1]\n\n[1]: https://example.org/docs\n[//]: # (note)'
  for (const draw of Object.values(everydayPlaces)) {
    const { container, unmount } = await render(draw(text))
    expect(wordsIn(container)).toMatch(
      /^\[会议\]: https:\/\/example\.org\/room\[会议\]: https:\/\/example\.org\/hall周五见 (https:\/\/example\.org\/docs|1)$/,
    )
    await unmount()
  }
})

test('a file of the computer opens in the app, where there is a computer', async () => {
  const openDocument = vi.fn()
  const files = { stat: vi.fn(), blob: vi.fn(), save: vi.fn(), share: vi.fn(), keyOf: vi.fn() }
  const reply = <AssistantMarkdown text="[计划](/tmp/plan.pdf)" />
  const { rerender } = await render(
    <HostDocumentContext value={{ ...files, openDocument }}>{reply}</HostDocumentContext>,
  )
  await page.getByRole('button', { name: '计划' }).click()
  expect(openDocument).toHaveBeenCalledWith({ path: '/tmp/plan.pdf', name: 'plan.pdf', kind: 'pdf' })
  await rerender(reply)
  await expect.element(page.getByTitle('/tmp/plan.pdf')).toHaveTextContent('计划')
  await expect.element(page.getByRole('button')).not.toBeInTheDocument()
})

test('a diagram is code until its end has come, then a picture', async () => {
  const source = '```mermaid\nflowchart LR\n  A --> B\n'
  const { rerender } = await render(<ReplyMarkdown text={source} growing />)
  await expect.element(page.getByRole('button', { name: '复制代码' })).toBeVisible()
  await rerender(<AssistantMarkdown text={`${source}\`\`\``} />)
  await expect.element(page.getByRole('img', { name: '图表' })).toBeVisible()
  await page.getByRole('button', { name: '查看大图' }).click()
  const dialog = page.getByRole('dialog')
  for (const zoom of ['75%', '50%']) {
    await dialog.getByRole('button', { name: '缩放 −' }).click()
    await expect.element(dialog.getByText(zoom)).toBeVisible()
  }
  await expect.element(dialog.getByRole('button', { name: '缩放 −' })).toBeDisabled()
  await dialog.getByRole('button', { name: '关闭' }).click()
  await expect.element(dialog).not.toBeInTheDocument()
})

test('a wide diagram opens as a whole, and can be enlarged until it is read', async () => {
  const steps = Array.from({ length: 24 }, (_, n) => `  a${n}[step number ${n}] --> a${n + 1}`).join('\n')
  await render(<AssistantMarkdown text={`\`\`\`mermaid\nflowchart LR\n${steps}\n\`\`\``} />)
  await page.getByRole('button', { name: '查看大图' }).click()
  const dialog = page.getByRole('dialog')
  const picture = dialog.getByRole('img').element()
  expect(picture.getBoundingClientRect().right).toBeLessThanOrEqual(window.innerWidth)
  await expect.element(dialog.getByRole('button', { name: '缩放 −' })).toBeDisabled()
  for (let n = 0; n < 4; n++) await dialog.getByRole('button', { name: '缩放 +' }).click()
  expect(picture.clientWidth).toBeGreaterThan(window.innerWidth * 3)
})

test.each([
  ['a directive', '%%{init: {}}%%\npie'],
  ['centuries without their weekends', `gantt\nexcludes weekends\n${'a: 2026-01-01, 9000d\n'.repeat(10)}`],
])('a diagram that is refused leaves its source: %s', async (_, source) => {
  const { container } = await render(<AssistantMarkdown text={`\`\`\`mermaid\n${source}\n\`\`\``} />)
  await expect.element(page.getByText('暂时无法显示图表，已保留源码')).toBeVisible()
  expect(container.querySelector('pre')!.textContent).toContain(source.trim())
})

test('what is finished stays the same element while the reply grows', async () => {
  const { rerender, container } = await render(<ReplyMarkdown text={'第一段。\n\n第二'} growing />)
  const [first, second] = container.querySelectorAll('p')
  await rerender(<ReplyMarkdown text={'第一段。\n\n第二段\n\n- 三'} growing />)
  await expect.element(page.getByRole('listitem')).toBeVisible()
  await rerender(<ReplyMarkdown text={'第一段。\n\n第二段\n\n- 三\n\n四'} growing />)
  await expect.element(page.getByText('四')).toBeVisible()
  expect([...container.querySelectorAll('p')].slice(0, 2)).toEqual([first, second])
})

test('a row that is being written leaves the columns above as they are', async () => {
  const table = '| a | b |\n|---|---|\n| x | 12 |\n| y '
  const { container } = await render(<ReplyMarkdown text={table} growing />)
  const aligned = [...container.querySelectorAll('td')].map(({ style }) => style.textAlign)
  expect(aligned).toEqual(['', 'right', '', ''])
})

test('a few letters under a wide head don’t become a page full of empty cells', async () => {
  const container = await chat(`${'|a'.repeat(198)}\n${'|-'.repeat(198)}${'\nb'.repeat(50)}`)
  const cells = container.querySelectorAll('td')
  expect(cells).toHaveLength(100)
  const { right } = container.querySelector('table')!.getBoundingClientRect()
  expect(cells[99]!.getBoundingClientRect().right).toBeCloseTo(right, 0)
})

test('a source that nests without end takes nothing down', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { container } = await render(<AssistantMarkdown text={`一段话\n\n${'>'.repeat(20_000)} x\n\n最后`} />)
  expect(container).toHaveTextContent(/^一段话.*最后$/)
})

test('a preview leads nowhere', async () => {
  await render(<PlainAssistantMarkdown text={'[a](https://example.org) ![b](c.png)\n- [x] d'} />)
  await expect.element(page.getByText('a', { exact: true })).toBeVisible()
  await expect.element(page.getByRole('link')).not.toBeInTheDocument()
  await expect.element(page.getByRole('checkbox')).not.toBeInTheDocument()
})

const chat = async (text: string, variant?: 'doc') =>
  (await render(<ChatMarkdown text={text} tokens={[{ t: '林陌', me: true }]} variant={variant} />)).container

test('a wide table in a chat scrolls instead of breaking its words', async () => {
  const container = await chat(
    '| 名称 | Description | 2026 |\n|---|---|---|\n| 离线可用 | reconnecting | 120,000 |',
  )
  container.style.width = '160px'
  const table = container.querySelector('section')!
  expect(table.scrollWidth).toBeGreaterThan(table.clientWidth)
  for (const cell of container.querySelectorAll('td')) expect(cell.clientHeight).toBeLessThan(44)
})

test('a chat message highlights names, but not in code and links', async () => {
  const container = await chat('@林陌 `@林陌` [@林陌](https://example.org)')
  expect(container.querySelectorAll('[data-me]')).toHaveLength(1)
})

test.each([undefined, 'doc'] as const)(
  'a link that somebody sends tells where it leads: %s',
  async (variant) => {
    const container = await chat('[Sign in at bank.example](https://evil.example/a)', variant)
    expect(container).toHaveTextContent('Sign in at bank.example (evil.example)')
  },
)

test('a chat message names a file of somebody’s computer, but not its folder', async () => {
  const container = await chat(
    '[周报.md](/Users/demo/周报.md) [a.zip](客户/demo/a.zip) [b](https://b.example)',
  )
  expect(container).toHaveTextContent('周报.md a.zip b')
  expect([container.innerHTML.includes('demo'), container.querySelectorAll('a').length]).toEqual([false, 1])
})

test('a chat message shows no pictures, rules and boxes to tick', async () => {
  const source = '![](a.png) ![图](b.png)\n\n---\n\n- [x] a'
  const container = await chat(source)
  expect(container).toHaveTextContent('[图片] 图a')
  expect(container.querySelector('hr, input, img')).toBeNull()
  expect((await chat(source, 'doc')).querySelector('hr')).not.toBeNull()
})

test('a text is as large as its place has it: only chats grow with their reader’s wish', async () => {
  const { style } = document.documentElement
  style.setProperty('--im-font-scale', '2')
  onTestFinished(() => void style.removeProperty('--im-font-scale'))
  const reply = <AssistantMarkdown text={'# 结论\n\n好'} />
  const { container } = await render(
    <>
      {reply}
      <div className="chat-scale">{reply}</div>
    </>,
  )
  const sizes = [...container.querySelectorAll('h1, h2, h3')].map((head) => getComputedStyle(head).fontSize)
  expect(sizes).toEqual(['17px', '34px'])
})

test('a table fades out where it goes on', async () => {
  const { container } = await render(
    <div style={{ width: 200 }}>
      <AssistantMarkdown text={'| 品名 | 合计 |\n| - | - |\n| 六十公分的纸箱 | ¥15,000.00 |'} />
    </div>,
  )
  const table = container.querySelector('section')!
  const isFaded = () => getComputedStyle(table).maskImage !== 'none'
  expect(isFaded()).toBe(true)
  container.querySelector('div')!.style.width = '600px'
  await expect.poll(isFaded).toBe(false)
})

test('a very long chat message is drawn block by block', async () => {
  const container = await chat('- @林陌 **a**\n\n'.repeat(2000))
  expect(container.querySelectorAll('li').length).toBeGreaterThan(100)
  await expect.poll(() => container.querySelectorAll('[data-me]').length).toBe(2000)
})

test('a chat message that nests too deep is shown as it was written', async () => {
  expect((await chat(`${'>'.repeat(58)} x`)).querySelectorAll('blockquote')).toHaveLength(58)
  expect(await chat(`${'>'.repeat(59)} x`)).toHaveTextContent(`${'>'.repeat(59)} x`)
})

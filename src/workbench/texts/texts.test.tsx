import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { GroupMarkdown } from './GroupMarkdown.tsx'

setLocale('zh')

const lin = { username: 'lin', aliases: ['林夏'] }

test.each([
  ['a link tells where it leads', '[周报](https://a.cn/x)', '<p>周报 (https://a.cn/x)</p>'],
  ['an address stands once', 'https://a.cn/x', '<p>https://a.cn/x</p>'],
  ['mail is just a name', '[写信](mailto:a@b.cn)', '<p>写信</p>'],
  ['a picture is told by its words', '![图](https://a.cn/x.png)', '<p>图</p>'],
  ['prices are no formula', '$5 和 $6，$x$', '<p>$5 和 $6，$x$</p>'],
  ['what is no address defines no link', '[备注]: 周五前交\n3*2*1 元', '<p>[备注]: 周五前交<br>3*2*1 元</p>'],
  ['a name in code is none', '`@林夏`', '<p><code>@林夏</code></p>'],
])('a text without live links: %s', async (_, text, html) => {
  const { container } = await render(<GroupMarkdown text={text} recipients={[lin]} />)
  expect(container.querySelector('[class*="group"]')!.innerHTML).toBe(html)
})

test('addresses and names stand out, and a link opens as its place wants it', async () => {
  const open = vi.fn()
  const around = vi.fn()
  const text = '请@林夏 看(HTTPS://a.cn/x). 见下 `https://b.cn`\n\n| a |\n|-|\n| ![](https://c.cn/x.png) |'
  const { container } = await render(
    // biome-ignore lint/a11y: stands for a card that is tapped as a whole
    <div onClick={around}>
      <GroupMarkdown text={text} recipients={[lin]} onOpenUrl={open} />
    </div>,
  )
  expect(container.querySelector('[class*="mention"]')!.textContent).toBe('@林夏')
  expect(container.querySelector('img')).toBeNull()
  await page.getByRole('link').click()
  expect(open).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^https:\/\/a\.cn\/x$/i))
  expect(around).not.toHaveBeenCalled()
  expect(container.textContent).toContain('). 见下 https://b.cn')
})

test.each([
  ['# 周报\n\n**好** 的', '周报 好 的'],
  ['![](https://a.cn/x.png)', '![](https://a.cn/x.png)'],
])('a card has one line of it: %j', async (text, line) => {
  const { container } = await render(<GroupMarkdown text={text} summary />)
  expect(container.textContent).toBe(line)
})

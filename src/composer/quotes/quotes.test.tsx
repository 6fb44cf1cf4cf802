import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { parseFileBody } from '#shared/im/fileBodies.ts'
import { quoteMediaOf } from '#shared/im/quoteMedia.ts'
import type { ImQuote } from '#shared/im/quotes.ts'
import { PrivateQuoteBar } from './PrivateQuoteBar.tsx'
import { QueueBatchCard } from './QueueBatchCard.tsx'
import { QuotePreview } from './QuotePreview.tsx'
import { repeatsMedia } from './repeatsMedia.ts'

const nobody = { httpAuth: () => null }
const quoted = (file: object, more: Partial<ImQuote['media']> = {}): ImQuote => ({
  seq: 1,
  sender: 'qing',
  excerpt: '[文件]',
  media: { ...quoteMediaOf(parseFileBody(JSON.stringify({ fileId: 'f', size: 1, ...file }))!), ...more },
})

test.each([
  [
    'a voice message with its length',
    quoted({ name: 'a.m4a', voice: true, durationMs: 65_900 }),
    '何青语音 1:05',
  ],
  ['one of unknown length', quoted({ name: 'a.m4a', voice: true }), '何青语音'],
  ['a document by its kind', quoted({ name: 'a.pdf' }), 'PDF何青a.pdf'],
  ['a picture that is gone', quoted({ name: 'a.png' }, { mediaExpired: true }), '何青: 文件已过期'],
  ['words', { seq: 1, sender: 'qing', excerpt: '七点见' }, '何青: 七点见'],
])('%s is quoted', async (_, quote, text) => {
  const { container } = await render(<QuotePreview ctl={nobody} quote={quote} nameOf={() => '何青'} />)
  expect(container.textContent).toBe(text)
})

test('a quote of something withdrawn shows none of it', async () => {
  for (const quote of [quoted({ name: 'a.png' }), { seq: 1, sender: 'qing', excerpt: '七点见' }]) {
    const { container } = await render(<QuotePreview ctl={nobody} quote={quote} isWithdrawn />)
    expect(container.textContent).toBe('qing: [已撤回]')
  }
})

test.each([
  ['[图片：a.png]', true],
  ['[IMAGE] a.png (1.5 MB)', true],
  ['a.png', true],
  ['a.png (第二版)', false],
  ['看这张', false],
  [' ', true],
])('a quote of a.png that says %j says nothing new: %s', (text, repeats) =>
  expect(repeatsMedia(text, { kind: 'image', name: 'a.png' })).toBe(repeats),
)

test('a quoted picture that can’t be had shows what it is, until an outage that ends brings it', async () => {
  const media = { kind: 'image', name: 'a.png', fileId: 'f' } as const
  const dot = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'
  const load = vi.fn().mockRejectedValueOnce(new Error('gone')).mockResolvedValue(dot)
  const onChance = vi.fn((_retry: () => void) => () => {})
  const { container } = await render(
    <PrivateQuoteBar
      quote={{ sender: '何青', text: '看这张', media }}
      pictureOf={(key) => ({ key, load, onChance })}
    />,
  )
  await expect.element(page.getByText('看这张')).toBeVisible()
  await vi.waitFor(() => expect(onChance).toHaveBeenCalled())
  expect(container.querySelector('svg')).not.toBeNull()
  onChance.mock.lastCall![0]()
  await vi.waitFor(() => expect(container.querySelector('img')?.src).toBe(dot))
})

test('merged messages show what they say when they are opened', async () => {
  const screen = await render(
    <QueueBatchCard batch={{ count: 2, items: ['先查云岭', '再查北岸'] }} drawItem={(text) => text} />,
  )
  expect(screen.container.textContent).not.toContain('北岸')
  await screen.getByRole('button', { name: /排队合并 ×2/ }).click()
  expect(
    screen
      .getByRole('listitem')
      .elements()
      .map(({ textContent }) => textContent),
  ).toEqual(['1先查云岭', '2再查北岸'])
})

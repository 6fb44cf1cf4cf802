/*
 * Renders the parts of a discussion in a real browser and checks them by what a reader finds:
 * buttons, times and quoted text. The tests share the locale that is set once below and the
 * comment builder, whose defaults each test overrides where it matters. Replies and quotes are
 * followed from a click or a chosen passage to the callback that gets them, and once more while
 * the thread is busy.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import type { ResultComment } from '../records/comment.ts'
import type { Workbench } from '../Workbench.ts'
import { CollapsibleBody } from './CollapsibleBody.tsx'
import { quoteFromBody } from './CommentQuoteArea.tsx'
import { CommentTime } from './CommentTime.tsx'
import { CommentTools } from './CommentTools.tsx'
import { DiscussionThread, type DiscussionUses } from './DiscussionThread.tsx'
import { buildDiscussionThreads } from './threads.ts'

// The tests find buttons and texts by their Chinese words, so the locale has to stand before the
// first render.
setLocale('zh')

// The first two rows sit on either side of the limit: 228 px stays whole, 229 px folds. The third
// is far above it and still doesn't fold, as folding is off.
test.each([
  [228, false, false],
  [229, false, true],
  [900, true, false],
])('a text %i px high, its folding off: %j, folds: %j', async (height, disabled, folds) => {
  const screen = await render(
    <CollapsibleBody disabled={disabled}>
      <div style={{ height }}>正文</div>
    </CollapsibleBody>,
  )
  // A locator looks nothing up until it is used, so it can be made before it is known whether the
  // button exists.
  const toggle = screen.getByRole('button', { name: '展开全文' })
  if (!folds) return expect(toggle.elements()).toEqual([])
  await expect.element(toggle).toBeVisible()
  // The text's own div has the full height at any time; what clips it is two elements further up.
  const viewport = screen.getByText('正文').element().parentElement!.parentElement!
  await expect.poll(() => viewport.clientHeight).toBe(168)
  await toggle.click()
  // Unfolded, the viewport is 4 px higher than its content, so 229 px of text gives 233.
  await expect.poll(() => viewport.clientHeight).toBe(height + 4)
  await expect.element(screen.getByRole('button', { name: '收起' })).toHaveAttribute('aria-expanded', 'true')
})

test('a comment of long ago is told with its year', async () => {
  // 400 days are more than a leap year has, so this falls into an earlier calendar year on
  // whatever day the test runs.
  const at = Date.now() - 400 * 86_400_000
  const screen = await render(<CommentTime at={at} />)
  await expect.element(screen.getByRole('time')).toHaveTextContent(`${new Date(at).getFullYear()}年`)
})

/**
 * The id is the author's name too, so a test that looks for a name in the page knows which comment
 * it belongs to.
 */
const comment = (id: string, more: Partial<ResultComment>): ResultComment => ({
  id,
  author: { kind: 'human', id, name: id },
  text: '',
  createdAt: 0,
  mentions: [],
  viewedRevision: 1,
  attachments: [],
  approvals: [],
  ...more,
})

test('a passage of a comment is quoted, and the thread answered at its newest', async () => {
  const onReply = vi.fn()
  const uses: DiscussionUses = {
    workbench: { signIn: { ctl: {} } } as unknown as Workbench,
    cardId: 'r1',
    members: [],
    busy: false,
    onReply,
  }
  // The newer comment answers the other, which makes them one thread. The older one answers "old",
  // which isn't in the list, so its line can name nobody and speaks of an earlier comment.
  const [thread] = buildDiscussionThreads([
    comment('何青', { text: '把地址加上', createdAt: 9000, targetId: '林陌' }),
    comment('林陌', { createdAt: 5000, targetId: 'old' }),
  ])
  const screen = await render(<DiscussionThread thread={thread!} uses={uses} />)
  await expect.element(screen.getByText('回复林陌：')).toBeVisible()
  await expect.element(screen.getByText('回复较早的评论：')).toBeVisible()
  // Only one of them has a text.
  expect(screen.getByRole('button', { name: '复制评论' }).elements()).toHaveLength(1)

  const body = screen.getByText('把地址加上').element().closest('[data-quote-body]')!
  quoteFromBody(body, '地址')
  expect(onReply).toHaveBeenLastCalledWith(expect.objectContaining({ id: '何青', quotedText: '地址' }))
  // Answering the thread leads to the comment of 9000, not to the one of 5000, and carries no
  // quote from the step before.
  await screen.getByRole('button', { name: '回复此线程…' }).click()
  expect(onReply.mock.lastCall![0]).toMatchObject({ id: '何青' })
  expect(onReply.mock.lastCall![0]).not.toHaveProperty('quotedText')

  await screen.rerender(<DiscussionThread thread={thread!} uses={{ ...uses, busy: true }} />)
  await expect.element(screen.getByRole('button', { name: '回复此线程…' })).toBeDisabled()
  quoteFromBody(body, '地址')
  // Still the two calls from before, one by the quote and one by the button: while busy, a quote
  // is dropped.
  expect(onReply).toHaveBeenCalledTimes(2)
})

test('a comment of an AI is copied and quoted without the folders of its computer', async () => {
  const copy = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  const onQuote = vi.fn()
  // One link leads to a folder of the computer and one to the web. The first keeps just its label,
  // the second stays as it is.
  const text = '好了：[周报.md](/Users/demo/客户/周报.md)，见 [官网](https://a.cn)'
  const author = { kind: 'ai', id: 'c1', name: '小满' } as const
  const screen = await render(<CommentTools comment={comment('1', { author, text })} onQuote={onQuote} />)
  await screen.getByRole('button', { name: '引用评论' }).click()
  const quotedText = '好了：周报.md，见 [官网](https://a.cn)'
  expect(onQuote).toHaveBeenCalledWith(expect.objectContaining({ quotedText }))
  await screen.getByRole('button', { name: '复制评论' }).click()
  // Copying needn't be done when the click returns, and the copied text may hold more than the
  // words themselves.
  await vi.waitFor(() => expect(copy).toHaveBeenCalledWith(expect.stringContaining(quotedText)))
  copy.mockRestore()
})

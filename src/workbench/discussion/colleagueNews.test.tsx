/*
 * Checks which comments are read out to somebody who has a result or a task open: those that AI
 * colleagues add while the page is in sight. Answers of the test relay are swapped between steps,
 * the fake clock is moved on, and in the end the full list of `announce` calls is compared. A
 * wrong announcement at any earlier step therefore fails the test as well.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { announce } from '#ui/announce.ts'
import { openResult } from '../results/detail/OpenResult.ts'
import { ResultDetail } from '../results/detail/ResultDetail.tsx'
import { comment, type Fields, refuse, testRelay, weekly } from '../results/detail/testRelay.ts'
import { navigationOf } from '../screen/Navigation.ts'
import { TaskDetail } from '../tasks/detail/TaskDetail.tsx'
import type { Workbench } from '../Workbench.ts'

// One spy serves all tests here, so each clears it before it starts.
vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))
setLocale('zh')

const nothing = () => {}
const drawResult = (workbench: Workbench) => (
  <ResultDetail workbench={workbench} item={weekly} onBack={nothing} />
)
const drawTask = (workbench: Workbench) => {
  // The task is opened in the navigation of the same workbench before its page is drawn.
  navigationOf(workbench).openTask('wb-1')
  return <TaskDetail workbench={workbench} id="wb-1" onBack={nothing} />
}

const author = { kind: 'ai', id: 'mia', name: '小舟' }
const asked = (text: string, createdAt: number) => comment(text, { author, createdAt })

test.each([
  ['a result', drawResult, '更多评论', '搜索评论'],
  ['a task', drawTask, '加载更多', '搜索讨论'],
])(
  'what AI colleagues write on the page of %s is read out, and nothing else',
  async (_, draw, more, search) => {
    vi.mocked(announce).mockClear()
    const { answers, clock, workbench } = testRelay()
    Object.assign(workbench.signIn.ctl, { onLinkRestored: () => nothing, httpAuth: () => null })
    // As long as this is undefined the relay refuses, so the page starts with an error and gets
    // its first comments later.
    let newest: Fields[] | undefined
    // A search is answered before a cursor, and a cursor before the newest page. The AI comments
    // of the first two must stay silent: one was found, the other is merely older.
    const answer = ({ cursor, q }: Fields) => {
      if (q) return { comments: [asked('灯亮着吗？', 70)] }
      if (cursor) return { comments: [asked('几点？', 10)] }
      return newest ? { comments: newest, nextCursor: '1' } : refuse()
    }
    answers.undefined = () => ({ task: { id: 'wb-1', revision: 1, text: '订帐篷' }, tasks: [] })
    answers.comments = answer
    answers.replies = answer
    const look = async () => {
      workbench.news.tell()
      await clock.advance(400)
    }
    const screen = await render(draw(workbench))
    await expect.element(screen.getByRole('alert')).toBeVisible()
    newest = [comment('好的', { createdAt: 50 })]
    await look()
    await expect.element(screen.getByText('好的')).toBeVisible()
    await screen.getByRole('button', { name: more }).click()
    await expect.element(screen.getByText('几点？')).toBeVisible()
    // Written at 62, it is in sight before the AI comments of 60 and 61 arrive. Those are still
    // news, so comparing with the newest time seen wouldn't do.
    const later = comment('等等', { createdAt: 62 })
    newest = [later, ...newest]
    await look()
    await expect.element(screen.getByText('等等')).toBeVisible()

    await screen.getByRole('button', { name: search }).click()
    await screen.getByRole('searchbox').fill('灯')
    await clock.advance(400)
    await expect.element(screen.getByText('灯亮着吗？')).toBeVisible()

    // They come newest first while the search is still open, yet are read out oldest first, one
    // call each and without the Markdown asterisks.
    newest = [later, asked('用**中文**写？', 61), asked('写什么？', 60)]
    await look()
    await expect
      .poll(() => vi.mocked(announce).mock.calls)
      .toEqual([['小舟\n写什么？'], ['小舟\n用中文写？']])
  },
)

test('what came while somebody was away is no news on their return, though a file of theirs waits there', async () => {
  vi.mocked(announce).mockClear()
  const { answers, clock, workbench } = testRelay()
  answers.comments = () => ({ comments: [asked('几点？', 10)] })
  const first = await render(drawResult(workbench))
  await expect.element(first.getByText('几点？')).toBeVisible()
  // Taken while the page is still up, then used after it is gone to add a file.
  const left = openResult(workbench, weekly)
  await first.unmount()
  await left.add([{ name: '图.png', kind: 'file', release: nothing, upload: async () => 'f1' }])
  answers.comments = () => ({ comments: [asked('在哪里？', 20), asked('几点？', 10)] })
  const screen = await render(drawResult(workbench))
  await expect.element(screen.getByText('在哪里？')).toBeVisible()
  answers.comments = () => ({ comments: [asked('带什么？', 30), asked('在哪里？', 20)] })
  // Nobody calls `news.tell` here: the passing of time alone has to bring the comment of 30. The
  // one of 20 was there on return and stays unread.
  await clock.advance(12_000)
  await expect.poll(() => vi.mocked(announce).mock.calls).toEqual([['小舟\n带什么？']])
})

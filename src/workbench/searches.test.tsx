/*
 * Checks on four screens that a search holds back while an input method is still composing. Each
 * row of the table draws one screen and names the button that opens its search, if one has to be
 * pressed. The test then sends composition and input events by hand, moves the workbench's clock
 * on, and looks at which queries have reached the relay.
 */
import type { ReactNode } from 'react'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { ResultDetail } from './results/detail/ResultDetail.tsx'
import { type Fields, page, testRelay, weekly } from './results/detail/testRelay.ts'
import { resultsOf } from './results/Results.ts'
import { ResultsPanel } from './results/ResultsPanel.tsx'
import { navigationOf } from './screen/Navigation.ts'
import { TaskDetail } from './tasks/detail/TaskDetail.tsx'
import { CompletedTasks } from './tasks/list/CompletedTasks.tsx'
import type { Workbench } from './Workbench.ts'

setLocale('zh')

const pauseMs = 500
const nothing = () => {}

test.each<[string, (workbench: Workbench) => ReactNode, button?: string]>([
  [
    'results',
    (workbench) => {
      resultsOf(workbench).toggleSearch()
      return <ResultsPanel workbench={workbench} />
    },
  ],
  [
    'comments',
    (workbench) => <ResultDetail workbench={workbench} item={weekly} onBack={nothing} />,
    '搜索评论',
  ],
  ['tasks that are done', (workbench) => <CompletedTasks workbench={workbench} />],
  [
    'the discussion of a task',
    (workbench) => {
      navigationOf(workbench).openTask('wb-1')
      return <TaskDetail workbench={workbench} id="wb-1" onBack={nothing} />
    },
    '搜索讨论',
  ],
])('half a word of an input method isn’t searched for among %s', async (_, draw, button) => {
  const { answers, clock, workbench } = testRelay()
  Object.assign(workbench.signIn.ctl, { onLinkRestored: () => nothing, httpAuth: () => null })
  // Only requests with a query text are noted, as a screen's first load without `q` is no search.
  const asked: unknown[] = []
  const hear = (answer: object) => (fields: Fields) => {
    if (fields.q) asked.push(fields.q)
    return answer
  }
  answers.undefined = hear({ task: { id: 'wb-1', revision: 1, text: '订帐篷' }, tasks: [], results: [] })
  answers.comments = hear(page())
  answers.replies = hear({ comments: [] })
  const screen = await render(draw(workbench))
  if (button) await screen.getByRole('button', { name: button }).click()
  const box = screen.getByRole('searchbox')
  await expect.element(box).toBeVisible()
  const field = box.element() as HTMLInputElement
  // React puts a value property of its own on the element to notice changes. A plain assignment
  // would go through it, and the input event would then seem to change nothing; the prototype's
  // setter goes past it, so that onChange is called.
  const write = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!
  const type = (text: string) => {
    write.call(field, text)
    field.dispatchEvent(new InputEvent('input', { bubbles: true, isComposing: true }))
  }

  field.dispatchEvent(new CompositionEvent('compositionstart', { bubbles: true }))
  type('deng')
  await clock.advance(pauseMs)
  // The half word has to show in the field all the same.
  await expect.element(box).toHaveValue('deng')
  expect(asked).toEqual([])
  type('灯')
  field.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true }))
  await clock.advance(pauseMs)
  // As a set, the same query may come twice, but 'deng' beside it would fail.
  await expect.poll(() => new Set(asked)).toEqual(new Set(['灯']))
})

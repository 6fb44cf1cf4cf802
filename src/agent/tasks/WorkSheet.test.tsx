/*
 * Renders the sheet in a browser over an AssistantWork whose controller is a stub, and follows one
 * task from running to failed. The variable row is what the stubbed computer says at any moment:
 * the test changes it, then calls notify to have it read again.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { AssistantWork, type WorkController } from './AssistantWork.ts'
import { WorkSheet } from './WorkSheet.tsx'

setLocale('zh')

test('a task that fails while one follows it says why, and folds with the others that ended', async () => {
  const { ctl } = testReach('ann')
  let row: object = { id: 't', label: '测试', status: 'running', createdAt: 1 }
  let notify = () => {}
  const answers: Record<string, () => Promise<unknown>> = {
    'tasks.get': async () => row,
    'services.list': async () => [],
  }
  const work = new AssistantWork(
    {
      ...ctl,
      reachOf: () => 'there',
      tasksList: async () => [row],
      command: (method: string) => answers[method]!(),
      watchHost(_: string, { bgTasks }: { bgTasks: () => void }) {
        // Kept so that the test can play the computer's notice that its tasks changed.
        notify = bgTasks
        return () => {}
      },
    } as unknown as WorkController,
    { host: 'mac', sessionId: 's', world: 'code' },
  )
  await render(<WorkSheet work={work} initialScope="all" close={closeWith(vi.fn())} />)
  await page.getByRole('button', { name: /测试/ }).click()
  await expect.poll(() => work.snapshot().details.size).toBe(1)

  // From here on a request for details never settles, so the reason has to reach the page through
  // the row of the list.
  answers['tasks.get'] = () => new Promise(() => {})
  row = { ...row, status: 'error', finishedAt: 2, error: '磁盘已满' }
  notify()
  const reason = page.getByText(/磁盘已满/).first()
  await expect.element(reason).toBeInTheDocument()
  const finished = page.getByRole('button', { name: /^已结束/ })
  // The group already stands open, because its task was unfolded when it ended; this first tap
  // folds it.
  await finished.click()
  await expect.element(reason).not.toBeInTheDocument()
  await finished.click()
  await expect.element(reason).toBeInTheDocument()
})

/*
 * Drives the assistant in a browser against a test relay, and checks what becomes of drafts,
 * pictures and answers when something interrupts them. A test first sets the relay's answers or
 * the stored threads, then opens the dialog by its button, and acts through the page or directly
 * on the workbench's thread objects. Both ways reach the same threads, which are found by
 * workbench and space id, with '' for the one outside the named spaces. That is why a thread
 * changed in the code shows up in the rendered page, and why it outlives an unmount.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { testRelay } from '../results/detail/testRelay.ts'
import { spacesOf } from '../spaces/Spaces.ts'
import { assistantThreadsOf } from './AssistantThreads.ts'
import { assistantScopeKey, KeptThreads } from './KeptThreads.ts'
import { WorkbenchAssistant } from './WorkbenchAssistant.tsx'

// The queries below look for Chinese labels, so the locale has to be set before anything renders.
setLocale('zh')

test('a picture for the assistant waits in its space, also while somebody looks elsewhere', async () => {
  const { answers, workbench } = testRelay()
  answers.undefined = () => ({ workbenches: [{ id: 's1', name: '出差' }], tasks: [], workingIds: [] })
  const release = vi.fn()
  const picture = { name: '图.png', kind: 'image' as const, release, upload: async () => 'f1' }
  // Whatever file is dropped becomes this one object, so the test knows the id that its upload
  // gives and can watch whether it is released.
  vi.spyOn(workbench.files, 'file').mockReturnValue(picture)
  const open = async () => {
    const screen = await render(
      <div style={{ position: 'relative', height: 844 }}>
        <WorkbenchAssistant workbench={workbench} />
      </div>,
    )
    await page.getByRole('button', { name: /^工作台小助手/ }).click()
    return screen
  }
  const first = await open()
  const data = new DataTransfer()
  data.items.add(new File(['a'], picture.name, { type: 'image/png' }))
  const field = page.getByRole('dialog').getByRole('textbox')
  await expect.element(field).toBeVisible()
  // A real drop event is dispatched at the field and has to bubble, so that a handler on an
  // element around it gets it too.
  field
    .element()
    .dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer: data }))
  const taken = page.getByRole('button', { name: /移除/ })
  await expect.element(taken.first()).toBeVisible()
  // The picture was added in the space ''. Choosing another one has to hide it without dropping
  // it.
  spacesOf(workbench).choose('s1')
  await expect.element(taken).not.toBeInTheDocument()
  await first.unmount()
  await open()
  await expect.element(field).toBeVisible()
  // The dialog has been mounted anew, but 's1' is still chosen, so the picture must not turn up
  // here.
  expect(taken.elements()).toEqual([])
  spacesOf(workbench).choose('')
  await expect.element(taken.first()).toBeVisible()
  // Neither the change of space nor the unmount may release the picture, since it is still to be
  // shown and sent.
  expect(release).not.toHaveBeenCalled()
  await page.getByRole('button', { name: /^(?:发送|Send)/ }).click()
  await expect.element(taken).not.toBeInTheDocument()
  expect(assistantThreadsOf(workbench).of('').snapshot().messages[0]!.images).toMatchObject([
    { fileId: 'f1' },
  ])
})

test('what somebody is asking stays in its field, with its picture, when others delete the space', async () => {
  const { answers, workbench } = testRelay()
  // The relay's answer reads this variable at each call, so assigning a shorter list later is how
  // the space disappears at the next refresh.
  let workbenches = [{ id: '' }, { id: 's1', name: '出差' }]
  answers.undefined = () => ({ workbenches, tasks: [], workingIds: [] })
  const spaces = spacesOf(workbench)
  await spaces.refresh()
  spaces.choose('s1')
  await render(<WorkbenchAssistant workbench={workbench} />)
  await page.getByRole('button', { name: /^工作台小助手/ }).click()
  const field = page.getByRole('dialog').getByRole('textbox')
  await field.fill('谁订了票？')
  const picture = { name: '图.png', kind: 'image' as const, release: () => {}, upload: async () => 'f1' }
  const { of } = assistantThreadsOf(workbench)
  of('s1').images.add([picture])
  // Keeps only the entry with the id '', so 's1' is gone as if somebody else had deleted it.
  workbenches = workbenches.slice(0, 1)
  await spaces.refresh()
  // Polls, because the words needn't have moved by the time the refresh is done. Afterwards the
  // old thread's draft must be empty, so that the question isn't kept twice.
  await expect.poll(() => of('').snapshot().draft).toBe('谁订了票？')
  await expect.element(field).toHaveValue('谁订了票？')
  await expect.element(page.getByRole('button', { name: /移除/ }).first()).toBeVisible()
  expect(of('s1').snapshot().draft).toBe('')
})

test('a question that is too long keeps its end, over a restart too, and can’t be asked', async () => {
  const { workbench } = testRelay()
  const screen = await render(<WorkbenchAssistant workbench={workbench} />)
  await page.getByRole('button', { name: /^工作台小助手/ }).click()
  const dialog = page.getByRole('dialog')
  // 4 characters 700 times are 2800, and the 3 at the end make 2803, which the counter shows
  // against the limit of 2000.
  const question = `${'会议纪要'.repeat(700)}请总结`
  await dialog.getByRole('textbox').fill(question)
  await expect.element(dialog.getByText('2803/2000')).toBeVisible()
  await userEvent.keyboard('{Enter}')
  await screen.unmount()
  const { conv, signIn, surroundings } = workbench
  // A new reader over the same store sees only what was really written there, not what the threads
  // hold in memory. The last three characters prove that nothing was cut off, and the empty
  // messages that Enter asked nothing.
  const kept = new KeptThreads(surroundings.keyValue, signIn.me).read(assistantScopeKey(conv, '', signIn.me))
  expect([kept?.draft.slice(-3), kept?.messages]).toEqual(['请总结', []])
})

test('a tap on the eraser deletes nothing before its question is answered', async () => {
  const { workbench } = testRelay()
  const thread = assistantThreadsOf(workbench).of('')
  await render(<WorkbenchAssistant workbench={workbench} />)
  await thread.ask({ text: '谁在忙？' })
  await page.getByRole('button', { name: /^工作台小助手/ }).click()
  const clear = async (answer: string) => {
    await page.getByRole('button', { name: '清空对话' }).click()
    await page.getByRole('alertdialog').getByRole('button', { name: answer }).click()
    // The count is taken only once the question is gone, which also keeps the next call from
    // finding the old dialog.
    await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()
    return thread.snapshot().messages.length
  }
  // The calls run from left to right: cancelling leaves both messages of the one exchange, and
  // only then does confirming bring them to 0.
  expect([await clear('取消'), await clear('清空')]).toEqual([2, 0])
})

test('whoever finds a wish without an answer, since the app has ended, is told to look before wishing again', async () => {
  const { workbench } = testRelay()
  const { conv, signIn, surroundings } = workbench
  const at = surroundings.clock.now()
  // Stored before the first render: a user's message with nothing after it, which is how a thread
  // looks when the app ended before the answer came.
  new KeptThreads(surroundings.keyValue, signIn.me).write(assistantScopeKey(conv, '', signIn.me), {
    messages: [{ id: 'u1', role: 'user', text: '新建任务：核对库存', at }],
    draft: '',
    updatedAt: at,
  })
  await render(<WorkbenchAssistant workbench={workbench} />)
  await page.getByRole('button', { name: /^工作台小助手/ }).click()
  await expect.element(page.getByText('你要办的事可能已经办了，请先看看任务。')).toBeVisible()
})

test('what comes after the conversation was closed waits to be read', async () => {
  const { answers, workbench } = testRelay()
  // Only a request with a question gets an answer; the others get an empty object.
  answers.undefined = ({ question }) => (question ? { answer: '小满' } : {})
  const thread = assistantThreadsOf(workbench).of('')
  await render(<WorkbenchAssistant workbench={workbench} />)
  await page.getByRole('button', { name: /^工作台小助手/ }).click()
  await expect.element(page.getByRole('dialog')).toBeVisible()
  dispatchBack()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  // The dialog has to be gone before this is asked, or the answer would count as read. The
  // button's name then tells of 1 unread reply.
  await thread.ask({ text: '谁在忙？' })
  await page.getByRole('button', { name: /有 1 条未读回复/ }).click()
  await expect.element(page.getByText('小满')).toBeVisible()
})

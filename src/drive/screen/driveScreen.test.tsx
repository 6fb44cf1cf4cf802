/*
 * Runs the whole drive screen in a browser against a test relay, and checks what the user sees
 * after taps, pushes and refusals. `open` renders the screen and returns the relay's `replies`
 * along with helpers. Tests change `replies` midway to decide what the next request gets, so a
 * reply has to be set before the step that triggers its request. The checks go mostly by role and
 * accessible name, which covers what a screen reader is told as well.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { keyValue } from '#platform/keyValue.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { Listeners } from '#shared/Listeners.ts'
import { announce } from '#ui/announce.ts'
import { type LeaveQuestion, LeavingContext } from '#ui/layers/leaving.ts'
import type { CloudScreenActions } from '../lists/CloudScreenActions.ts'
import { CloudDriveScreen } from './CloudDriveScreen.tsx'

// Recorded instead of spoken, so that a test can compare the calls.
vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

// Stored values and stubbed globals would otherwise carry over from one test into the next.
afterEach(() => {
  vi.unstubAllGlobals()
  for (const key of keyValue.keys()) keyValue.remove(key)
})

/**
 * The name follows from the id, so `plan` is shown as plan.md. `more` is spread last and can
 * override any field.
 */
const row = (id: string, more: object = {}) => ({ id, name: `${id}.md`, size: 1, ...more })

/**
 * Without `conv` the user's own drive opens, with one that of the group. A reply can be a body, a
 * number for an HTTP status, or a function that is called for the request.
 */
async function open(replies: Parameters<typeof testRelay>[1], conv?: string) {
  const relay = testRelay('Ann', replies)
  const pushes = new Listeners<[{ conv: string }]>()
  const more = { changes: new Changes(), onDrive: pushes.add }
  // The stub has only part of a controller, hence the cast through `unknown`.
  const ctl = Object.assign(relay.ctl, more) as unknown as MultiNodeController
  const bound = vi.fn<(actions: CloudScreenActions | null) => void>()
  // Stands in for whatever handles Back. Questions are asked in the order they were added, and
  // `every` stops at the first that answers false, so one step back does one thing.
  const questions = new Set<LeaveQuestion>()
  const onBack = (question: LeaveQuestion) => {
    questions.add(question)
    return () => void questions.delete(question)
  }
  const screen = (conv: string | undefined) => (
    <LeavingContext value={{ onBack, onLedAway: () => () => {} }}>
      <div style={{ height: '100vh' }}>
        <CloudDriveScreen ctl={ctl} {...(conv !== undefined && { conv })} bindActions={bound} />
      </div>
    </LeavingContext>
  )
  /** Answers whether the drive lets go. */
  const back = () => [...questions].every((question) => question())
  const page = await render(screen(conv))
  // Renders into the same place with another group, as when the user switches conversations
  // without leaving the screen.
  const show = (conv: string) => page.rerender(screen(conv))
  // A string must match the whole name, while a pattern such as /^plan.md/ finds a row whose name
  // goes on with its note.
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  return { ...relay, back, bound, button, page, show, push: pushes.tell.bind(pushes) }
}

test('a plain member deletes only what they have added, whichever way', async () => {
  // `ANN` is the signed-in Ann in other letters: the case of an account must not decide who owns a
  // file.
  const files = [row('theirs', { addedBy: 'lin' }), row('mine', { addedBy: 'ANN' })]
  const folders = [{ id: 'd1', name: '路线', addedBy: 'lin' }]
  const { button, page, replies, push } = await open({ 'GET /app/drive/group/g1': { files, folders } }, 'g1')
  await expect.element(button(/^mine.md/)).toBeVisible()
  // The buttons under the rows are hidden from the accessibility tree while covered, so they are
  // counted by selector rather than by role. Only mine.md may have one.
  const removers = () => page.container.querySelectorAll('button[aria-hidden="true"]')
  expect(removers()).toHaveLength(1)
  await button(/^theirs.md/).click()
  await expect.element(button('转存到我的云盘')).toBeVisible()
  await expect.element(button('删除')).not.toBeInTheDocument()
  await button('关闭').click()
  await button('多选').click()
  await expect.element(page.getByRole('checkbox', { name: 'theirs.md' })).toBeDisabled()
  await expect.element(page.getByRole('checkbox', { name: 'mine.md' })).toBeEnabled()

  // The right to manage comes with the next listing. The push makes the screen read it, and the
  // checkbox opens up without leaving the selection.
  replies['GET /app/drive/group/g1'] = { files, folders, manage: true }
  push({ conv: 'g1' })
  await expect.element(page.getByRole('checkbox', { name: 'theirs.md' })).toBeEnabled()
})

test('a group says that nothing is there only of the folder that it has looked through', async () => {
  const folders = [{ id: 'd1', name: '路线' }]
  const { button, page, replies } = await open({ 'GET /app/drive/group/g1': { files: [], folders } }, 'g1')
  // Doesn't match the folder 路线, so the list is empty and the words must speak of this folder
  // only.
  await page.getByRole('searchbox').fill('周末')
  await expect.element(page.getByText('这个文件夹里没有匹配的文件')).toBeVisible()
  // Matches the folder and brings its row back, so that it can be opened from within a search.
  await page.getByRole('searchbox').fill('路')
  replies['GET /app/drive/group/g1'] = { files: [] }
  // Inside the folder the plain words for an empty place appear, not those for a failed search, so
  // the search has ended on the way in.
  await button(/^路线/).click()
  await expect.element(page.getByText(/^还没有文件/)).toBeVisible()
})

test('the page around it creates and attaches while files are shown, not in the trash', async () => {
  const { bound, button, page } = await open({
    'GET /app/drive': { files: [row('plan')], trashCount: 2 },
    'GET /app/drive/trash': { files: [] },
  })
  await expect.element(button(/^plan.md/)).toBeVisible()
  await expect.element(button('更多')).toHaveAccessibleDescription('plan.md')
  // `lastCall` holds the actions bound most recently; earlier ones may belong to a former state of
  // the screen.
  bound.mock.lastCall?.[0]?.create()
  await expect.element(page.getByRole('dialog', { name: '新建' })).toBeVisible()
  await button('关闭').click()
  await button(/^回收站/).click()
  await expect.element(page.getByText('回收站是空的')).toBeVisible()
  // In the trash the page around is handed null, so it has nothing to create or attach with.
  expect(bound.mock.lastCall?.[0]).toBeNull()
  await button('回到云盘').click()
  await expect.element(button(/^plan.md/)).toBeVisible()
  expect(bound.mock.lastCall?.[0]).not.toBeNull()
})

test('a name that the relay refuses stays as it was typed', async () => {
  const { button, page, replies } = await open({
    'GET /app/drive': { files: [row('plan')] },
    'POST /app/drive/file/plan': 403,
  })
  await button(/^plan.md/).click()
  await button('重命名').click()
  const field = page.getByRole('textbox', { name: '新的文件名' })
  await expect.element(field).toHaveValue('plan.md')
  await field.fill('better.md')
  await button('确定').click()
  // The refusal is shown in the sheet, which stays open with the typed name, so the user can try
  // again without retyping.
  await expect.element(page.getByRole('alert')).toHaveTextContent('HTTP 403')
  await expect.element(field).toHaveValue('better.md')
  // Both replies change before the second try: the first lets the renaming through, the other is
  // the list that is read after it.
  replies['POST /app/drive/file/plan'] = {}
  replies['GET /app/drive'] = { files: [{ ...row('plan'), name: 'better.md' }] }
  await button('确定').click()
  await expect.element(button(/^better.md/)).toBeVisible()
  await expect.element(field).not.toBeInTheDocument()
})

test('while what was selected is being deleted, nothing else can be done with it', async () => {
  // Keeps the deletion unanswered until `give` is called, so the state in between can be looked at
  // for as long as needed.
  const { give, reply } = heldReply<object>()
  const { button, page, replies } = await open({ 'GET /app/drive': { files: [row('plan'), row('list')] } })
  replies['DELETE /app/drive/file/plan'] = () => reply
  await button('多选').click()
  const chosen = page.getByRole('checkbox', { name: 'plan.md' })
  await chosen.click()
  await button('删除').click()
  // Looked up within the dialog, because the bar behind it has a button of the same name.
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).click()
  const bar = [button('分享到群'), button('删除'), chosen, page.getByRole('checkbox', { name: 'list.md' })]
  // Covers both the bar and the checkboxes, including the one of a file that isn't being deleted.
  for (const control of bar) await expect.element(control).toBeDisabled()
  // Set before the deletion is answered, since the list is read again after that.
  replies['GET /app/drive'] = { files: [row('list')] }
  give({})
  await expect.element(button(/^list.md/)).toBeVisible()
  await expect.element(page.getByText('plan.md')).not.toBeInTheDocument()
})

test('another group has its own files, and none of what was chosen in the first', async () => {
  // Both files are the user's own, so the checkbox of the first can be ticked and only the switch
  // can undo the choice.
  const { button, page, show } = await open(
    {
      'GET /app/drive/group/g1': { files: [row('first', { addedBy: 'Ann' })] },
      'GET /app/drive/group/g2': { files: [row('second', { addedBy: 'Ann' })] },
    },
    'g1',
  )
  await button('多选').click()
  await page.getByRole('checkbox', { name: 'first.md' }).click()
  await show('g2')
  await expect.element(button(/^second.md/)).toBeVisible()
  await expect.element(page.getByText('first.md')).not.toBeInTheDocument()
  // The button of the selection bar is gone. The one under the row of second.md is hidden from
  // roles and doesn't count.
  await expect.element(button('删除')).not.toBeInTheDocument()
})

test('a file that the drive had already is told of, but not in place of what is still to be read', async () => {
  const { button, page, replies } = await open({
    'GET /app/drive': { files: [] },
    'POST /app/drive/upload/init': 403,
  })
  const upload = async (count: number) => {
    // Takes the place of the browser's file picker, for one click only. A plain function is needed
    // for `this`, the input, and a `DataTransfer` is the way to build a `FileList`.
    vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (this: HTMLInputElement) {
      const chosen = new DataTransfer()
      for (let at = 0; at < count; at++) chosen.items.add(new File(['words'], `${at}.txt`))
      this.files = chosen.files
      this.dispatchEvent(new Event('change'))
    })
    await button('上传文件').click()
  }
  await upload(1)
  await expect.element(page.getByRole('alert')).toHaveTextContent('HTTP 403')
  // `instant` makes the relay answer that it has the contents already, so the retry ends without
  // sending any.
  replies['POST /app/drive/upload/init'] = { instant: true }
  await button('重试').click()
  await expect.element(page.getByText(/^秒传完成/)).toBeVisible()
  // Just one call in all: the failed first try was not announced as finished, and the retry was.
  await expect.poll(() => vi.mocked(announce).mock.calls).toEqual([['上传完成']])
  // One more than is taken at once: 20 go up and the notice tells of the one left out.
  await upload(21)
  const leftOut = page.getByText('还有 1 个没有上传')
  await expect.element(leftOut).toBeVisible()
  // Waits until no upload is running. Each of the 20 ends as instant, and none of those ends may
  // replace the notice, which is why it is checked again below.
  await expect.poll(() => page.getByRole('progressbar').elements()).toEqual([])
  await expect.element(leftOut).toBeVisible()
})

test('Back ends a selection before it leads up; files that come late go to the folder they were chosen for', async () => {
  // Keeps the body of each upload request, to see later which folder it names.
  const stored = vi.fn((_: unknown) => ({ instant: true }))
  const { back, bound, button, page } = await open({
    'GET /app/drive': { files: [row('plan')], folders: [{ id: 'd1', name: '合同' }] },
    'POST /app/drive/upload/init': stored,
  })
  await button(/^合同/).click()
  const heading = page.getByRole('heading', { name: '合同' })
  await expect.element(heading).toBeVisible()
  // The picker opens and nothing is chosen yet. The spy remembers the input it was called on, for
  // use after the user has moved on.
  const choice = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(() => {})
  bound.mock.lastCall?.[0]?.create()
  await button('上传文件').click()
  await button('多选').click()
  await expect.element(button('分享到群')).toBeVisible()
  // The first step back only ends the selection, and the folder stays open. The second leaves the
  // folder, and the third is let through to whatever lies around the drive.
  expect(back()).toBe(false)
  await expect.element(button('分享到群')).not.toBeInTheDocument()
  await expect.element(heading).toBeVisible()
  expect(back()).toBe(false)
  await expect.element(heading).not.toBeInTheDocument()
  expect(back()).toBe(true)

  const chosen = new DataTransfer()
  chosen.items.add(new File(['words'], 'late.txt'))
  // The same input that was clicked inside the folder now gets its file, while the screen is
  // already back at the top.
  const input = choice.mock.contexts.at(-1) as HTMLInputElement
  input.files = chosen.files
  input.dispatchEvent(new Event('change'))
  // The folder was settled when the picker opened, so `d1` is named although the user has left it.
  await expect.poll(() => stored.mock.lastCall).toMatchObject([{ name: 'late.txt', folder: 'd1' }])
})

test('a file that was moved is told of at once, however long the list takes', async () => {
  const moved = vi.fn((_: unknown) => ({}))
  const { button, page, replies } = await open({
    'GET /app/drive': { files: [row('plan')], folders: [{ id: 'd1', name: '合同' }] },
    'POST /app/drive/file/plan': moved,
  })
  await button(/^plan.md/).click()
  await button('移动到…').click()
  await page.getByRole('dialog').getByRole('button', { name: '合同' }).click()
  // This reply is never given, as its `give` is thrown away. The notice and the closing of the
  // sheet therefore can't be waiting for the list.
  replies['GET /app/drive'] = () => heldReply<object>().reply
  await button('移动到这里(合同)').click()
  await expect.element(page.getByText('已移动')).toBeVisible()
  // Compares all calls, so a second request or a further field in the body would fail here.
  expect(moved.mock.calls).toEqual([[{ folder: 'd1' }]])
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

test('files of an earlier time are read anew by themselves once the relay answers again', async () => {
  // Only these two are faked, so other clocks such as `Date` and animation frames run on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Registered at once, so real timers come back even if a check below fails.
  onTestFinished(() => void vi.useRealTimers())
  const { button, page, push, replies } = await open({ 'GET /app/drive': { files: [row('plan')] } })
  await expect.element(button(/^plan.md/)).toBeVisible()
  vi.advanceTimersByTime(1000)
  replies['GET /app/drive'] = 502
  push({ conv: '' })
  // The failed reading is shown as an alert, and from here on nothing is clicked or pushed.
  await expect.element(page.getByRole('alert')).toHaveTextContent('HTTP 502')
  replies['GET /app/drive'] = { files: [row('list')] }
  // Passing the time is the only thing that can start another reading, so the new list shows that
  // the screen retries by itself within 15 seconds.
  vi.advanceTimersByTime(15_000)
  await expect.element(button(/^list.md/)).toBeVisible()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('the groups for a file come into the sheet that its tap has opened', async () => {
  // Holds back the conversations, so the sheet has to open before there is any group to show in
  // it.
  const { give, reply } = heldReply<object>()
  const { button, page, replies } = await open({
    'GET /app/drive': { files: [row('plan')] },
    'GET /app/im/conversations': () => reply,
  })
  await button(/^plan.md/).click()
  await button('分享到群文件').click()
  // Found by its new title: the sheet has changed from the file's choices to the groups and is
  // there while the list is still on its way.
  const sheet = page.getByRole('dialog', { name: '分享到群文件' })
  await expect.element(sheet).toBeVisible()
  // Set before the groups arrive, as tapping one sends this request right away.
  replies['POST /app/drive/file/plan/share'] = {}
  give({ conversations: [{ id: 'g1', kind: 'group', title: '周末徒步' }] })
  await sheet.getByRole('button', { name: '周末徒步' }).click()
  await expect.element(page.getByText('已分享到群文件')).toBeVisible()
})

/*
 * Runs the whole notebook screen in a browser, with a real Notebook over a made-up relay. Most
 * tests start with openNotebook, which saves notes, renders the screen and returns the gestures
 * and lookups they share. Held replies let a test stop an upload, a save or a sync midway, look at
 * the screen, and then let it go on. Stored text is read from the notebook itself, so that what is
 * kept is checked apart from what is shown.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { type Locator, page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { randomId } from '#platform/randomId.ts'
import { heldReply } from '#relay/testRelay.ts'
import { newNotebookPage, pageOf } from '../notes/note.ts'
import { copyToLeave } from '../open/noteFile.ts'
import { OpenNote } from '../open/OpenNote.ts'
import { Notebook } from '../store/Notebook.ts'
import { NotebookFailure } from '../store/notebookRequest.ts'
import { NotebookScreen } from './NotebookScreen.tsx'

setLocale('zh')

const pixel =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

/** A notebook with some notes, at a relay that has nothing to tell and stores a picture when the test says so. */
async function openNotebook(...titles: string[]) {
  // One promise for the whole test, so the answer may be given before or after the upload asks for
  // it.
  const picture = heldReply<{ id: string }>()
  // The random part keeps the notebooks of different tests apart.
  const notebook = new Notebook(JSON.stringify([randomId(), 'wss://relay.example.org']), {
    request: async (method, path) => {
      if (method === 'GET') return { changes: [], sync_version: 0, hasMore: false }
      // Sending notes fails while saving them on the device works. The test of what is read out
      // counts on this message.
      if (!path.endsWith('/attachments')) throw new Error('offline')
      return picture.reply
    },
    auth: () => ({ base: 'https://relay.example.org', token: 't' }),
    onChanged: () => () => {},
    isSignedIn: () => true,
  })
  for (const title of titles) {
    // The title is also the id and the text, so stored('First') starts out as 'First'.
    const content = { document: { page: { ...newNotebookPage(title), markdown: title }, history: [] } }
    await notebook.save({ id: title, base: undefined, content })
  }
  // Set before rendering, so the first layout is already that of an upright phone.
  await page.viewport(390, 844)
  const screen = await render(
    <div style={{ height: '100vh' }}>
      <NotebookScreen notebook={notebook} onBack={() => {}} />
    </div>,
  )
  // Matches only the beginning, as the button's name goes on after the title.
  const open = (title: string) => page.getByRole('button', { name: new RegExp(`^${title}`) }).click()
  const back = () => page.getByRole('button', { name: '返回笔记列表' }).click()
  const text = page.getByRole('textbox', { name: '笔记正文' })
  const stored = (id: string) => pageOf(notebook.stored(id)!)?.markdown
  return {
    notebook,
    open,
    back,
    text,
    stored,
    storePicture: () => picture.give({ id: 'picture' }),
    close: screen.unmount,
  }
}

test('what is undone in one note never comes from another', async () => {
  const { open, back, text, stored } = await openNotebook('First', 'Second')
  await open('First')
  await text.click()
  // Control and End move the caret to the end of the text first, so the words are added after
  // 'First'.
  await userEvent.keyboard('{Control>}{End}{/Control} more')
  await back()
  await open('Second')
  await text.click()
  // Control is held for both presses: a history shared between notes would have something to undo
  // here.
  await userEvent.keyboard('{Control>}zz{/Control}')
  await expect.element(text).toHaveTextContent('Second')
  await expect.element(page.getByRole('button', { name: '撤销' }).first()).toBeDisabled()
  // Also shows that leaving stored the first note, and that the undo didn't reach back into it.
  expect([stored('First'), stored('Second')]).toEqual(['First more', 'Second'])
})

test('a note on a phone turned sideways has a way back, for there is no list beside it', async () => {
  const { open, back, text } = await openNotebook('First')
  // 844 is wide, but a height of 390 must not lead to the layout with the list beside the note.
  await page.viewport(844, 390)
  await open('First')
  await back()
  await expect.element(text).not.toBeInTheDocument()
})

test('a note of one word isn’t said to have words', async () => {
  setLocale('en')
  // Registered at once, so the other tests get their Chinese labels back even if this one fails.
  onTestFinished(() => setLocale('zh'))
  const { open } = await openNotebook('First')
  await open('First')
  // The end of the pattern matters: '1 words' would not match.
  await expect.element(page.getByText(/· 1 word$/)).toBeVisible()
})

function paste(text: Locator, picture: File) {
  const clipboardData = new DataTransfer()
  clipboardData.items.add(picture)
  // Sent straight to the element, without the system clipboard. It has to bubble to reach
  // listeners further up.
  text.element().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
}

const photo = () => {
  // atob gives one character per byte, so the character codes are the bytes of the file.
  const bytes = Uint8Array.from(atob(pixel), (letter) => letter.charCodeAt(0))
  return new File([bytes], 'a.png', { type: 'image/png' })
}

test('a photo that this phone can’t read comes into a note all the same', async () => {
  // Stands in for the network: any fetch gets a readable picture back as base64.
  const relay = vi.spyOn(window, 'fetch').mockImplementation(async () => Response.json({ dataBase64: pixel }))
  onTestFinished(() => relay.mockRestore())
  const { open, text, storePicture } = await openNotebook('First')
  await open('First')
  await text.click()
  // A few bytes with a picture's type but no picture in them, so the browser can't decode the
  // file.
  paste(text, new File(['\0\0\0\x18ftypheic'], 'a.heic', { type: 'image/heic' }))
  storePicture()
  await expect.element(page.getByText('图片已插入')).toBeVisible()
})

test('a picture that arrives when its note was left stands there, and nowhere else', async () => {
  const { open, back, text, stored, storePicture } = await openNotebook('First', 'Second')
  await open('First')
  paste(text, photo())
  // Waits until the upload is under way, so that the note is left in the middle of it.
  await expect.element(page.getByText('上传图片中…')).toBeVisible()
  await back()
  await open('Second')
  storePicture()
  // Polled, because the picture is written into a note that is no longer on screen, at a moment
  // nothing there tells of.
  await expect.poll(() => stored('First')).toMatch(/nb-att:\/\/picture/)
  expect(stored('Second')).toBe('Second')
})

test('whoever returns before a picture is there goes on writing, and has one note with both', async () => {
  const { notebook, open, back, text, stored, storePicture } = await openNotebook('First')
  await open('First')
  paste(text, photo())
  await expect.element(page.getByText('上传图片中…')).toBeVisible()
  await back()
  await open('First')
  // The upload belongs to the note and not to the pane that was closed, so it still shows after
  // coming back.
  await expect.element(page.getByText('上传图片中…')).toBeVisible()
  await text.click()
  await userEvent.keyboard('{Control>}{End}{/Control} more')
  storePicture()
  await expect.element(page.getByText('图片已插入')).toBeVisible()
  // Typed after the picture came in: it must land behind 'more', which shows that the insertion
  // left the caret where it was.
  await userEvent.keyboard('!')
  await back()
  // The text wasn't clicked before the paste, and the picture is expected in front of it, with the
  // typed words at the end.
  await expect.poll(() => stored('First')).toBe('![a.png](nb-att://picture)\n\nFirst more!')
  // A second note here would mean that the late picture and the typing were taken for a conflict.
  expect(notebook.snapshot().notes).toHaveLength(1)
})

test('a picture that fails when its note was left is told of', async () => {
  const { notebook, open, back, text } = await openNotebook('First', 'Second')
  // Holds the failure back until the other note is open.
  const upload = heldReply<void>()
  vi.spyOn(notebook, 'request').mockImplementation(async (_, path) => {
    if (!path.endsWith('/attachments')) throw new Error('offline')
    await upload.reply
    // This kind of error counts as silence from the relay, so the message seen below is that the
    // picture wasn't inserted, and not 'No answer'.
    throw new NotebookFailure('No answer')
  })
  await open('First')
  paste(text, photo())
  await expect.element(page.getByText('上传图片中…')).toBeVisible()
  await back()
  await open('Second')
  upload.give()
  await expect.element(page.getByText('图片没有插入，请重新选择')).toBeVisible()
})

test('what went wrong with a picture is told until the next one is on its way', async () => {
  const { notebook, open, text, storePicture } = await openNotebook('First')
  await open('First')
  await text.click()
  const request = vi.spyOn(notebook, 'request').mockImplementation(async (_, path) => {
    // A plain error, unlike the NotebookFailure above, is shown with its own words.
    throw new Error(path.endsWith('/attachments') ? 'No answer' : 'offline')
  })
  paste(text, photo())
  await expect.element(page.getByText('No answer')).toBeVisible()
  // Brings back the request from openNotebook, which answers an upload with the held picture.
  request.mockRestore()
  storePicture()
  paste(text, photo())
  await expect.element(page.getByText('图片已插入')).toBeVisible()
  // The banner has to go without being dismissed by hand.
  await expect.element(page.getByText('No answer')).not.toBeInTheDocument()
})

test('whoever has no room for a text can take it along', async () => {
  const { notebook, open, back, text, stored } = await openNotebook('First')
  await open('First')
  // Refuses each save until it is restored, so going back can't store the words and has to ask.
  const save = vi.spyOn(notebook, 'save').mockRejectedValue(new Error('No room'))
  // Replaced so that no permission is needed and the copied text can be checked.
  const copy = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  await text.click()
  await userEvent.keyboard('{Control>}{End}{/Control} more')
  await back()
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('No room')
  await page.getByRole('button', { name: '取消' }).click()
  // Cancelling keeps both the note and the words that couldn't be stored.
  await expect.element(text).toHaveTextContent('First more')
  await back()
  await page.getByRole('button', { name: '复制全文并离开' }).click()
  await expect.element(text).not.toBeInTheDocument()
  // The copy carries the title as a heading above the text.
  expect(copy).toHaveBeenCalledWith('# First\n\nFirst more')
  save.mockRestore()
  // Leaving didn't give the words up: once there is room they are stored, though the note is
  // closed.
  await vi.waitFor(() => expect(stored('First')).toBe('First more'))
})

test('whoever is asked about a text that finds room after all may go', async () => {
  const { notebook } = await openNotebook()
  // Built by hand and not opened on the screen, so the question can be put directly.
  const note = new OpenNote(notebook, newNotebookPage('First'))
  // Only the first save fails, which leaves the note with unstored text.
  const save = vi.spyOn(notebook, 'save').mockRejectedValueOnce(new Error('No room'))
  await note.store()
  // Not awaited yet: the promise stays pending while the question is on screen.
  const leaving = copyToLeave(note)
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('No room')
  save.mockRestore()
  await note.store()
  // Nobody pressed a button. The save that worked answers the question and takes the dialog away.
  expect(await leaving).toBe(true)
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()
})

/** The next text that is stored has to wait until the answer is called. */
function holdSave(notebook: Notebook) {
  const { give, reply } = heldReply<void>()
  // Bound before the spy takes its place, so the held call still ends in the real save.
  const save = notebook.save.bind(notebook) as (edit: unknown) => Promise<never>
  // Only the next save is held. Later ones go through at once.
  vi.spyOn(notebook, 'save').mockImplementationOnce((edit: unknown) => reply.then(() => save(edit)))
  return give
}

test('a note that is being locked takes no more words, and comes back without its details', async () => {
  const { notebook, open, text } = await openNotebook('First')
  await open('First')
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const password = page.getByRole('textbox', { name: '笔记密码' })
  await press('更多操作')
  await press('加密加锁')
  await password.fill('heron')
  const lock = page.getByRole('button', { name: '加密并锁定' })
  const again = page.getByRole('textbox', { name: '确认密码' })
  // Enter in the first field leads to the confirmation instead of locking.
  await userEvent.keyboard('{Enter}')
  await expect.element(again).toHaveFocus()
  // 'herons' differs from 'heron' by one letter, and that is enough to keep the button disabled.
  await again.fill('herons')
  await expect.element(lock).toBeDisabled()
  await again.fill('heron')
  // Set up before the click, so that the save made by locking is the one that waits.
  const goOn = holdSave(notebook)
  // What can still be used to change the note: enabled fields and buttons in the article and the
  // toolbar, and editable text.
  const controls = () => [
    ...document.querySelectorAll(
      'article :is(textarea, button):enabled, [role=toolbar] button:enabled, [contenteditable=true]',
    ),
  ]
  const names = () => controls().map((element) => element.getAttribute('aria-label') ?? element.textContent)
  // Proves that the selector finds the controls beforehand; otherwise the short list below could
  // come from a wrong selector.
  expect(names()).toEqual(expect.arrayContaining(['标题', '笔记正文', '加粗']))
  await lock.click()
  // The note isn't locked yet, only on its way, and already nothing but this button is left.
  await expect.poll(names).toEqual(['完成'])
  goOn()
  await expect.element(page.getByRole('heading', { name: '已加密笔记' })).toBeVisible()
  await password.fill('heron')
  await press('解锁')
  await expect.element(text).toHaveTextContent('First')
  // The password field vanished with the lock screen, so the focus has to pass to the group around
  // the note.
  await expect.element(page.getByRole('group', { name: 'First' })).toHaveFocus()
  // The details were open when the note was locked and must not return with it.
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

test('storing and sending stay in sight, but only trouble is read out', async () => {
  const { notebook, open, text } = await openNotebook('First')
  await open('First')
  // Keeps the save going long enough for its wording to be seen.
  const goOn = holdSave(notebook)
  // Gathers the text of the live regions, which is what a screen reader would announce unasked.
  const readOut = () =>
    [...document.querySelectorAll('[role=status], [role=alert], [aria-live]')].map(
      (place) => place.textContent,
    )
  await text.click()
  await userEvent.keyboard('more')
  await expect.element(page.getByText('保存中…').last()).toBeVisible()
  goOn()
  await expect.poll(readOut).toEqual(['offline'])
  await expect.element(page.getByText('已暂存').last()).toBeVisible()
  // Asked again after the stored state is on screen, to show that this wording isn't announced
  // either.
  expect(readOut()).toEqual(['offline'])
})

test('somebody whose screen is taken away has lost nothing', async () => {
  const { open, text, stored, close } = await openNotebook('First')
  await open('First')
  await text.click()
  await userEvent.keyboard('{Control>}{End}{/Control} more')
  // Unmounts without going back first, so no way of leaving has had the chance to store the words.
  await close()
  await vi.waitFor(() => expect(stored('First')).toBe('First more'))
})

test('whoever turns the phone reads on in a long note where they were', async () => {
  const { notebook, open } = await openNotebook()
  // Paragraphs 0 to 59, each long enough to wrap differently when the width changes, which moves
  // everything below it.
  const markdown = Array.from(
    { length: 60 },
    (_, at) => `第 ${at} 段。${'客流、退款和排班。'.repeat(9)}`,
  ).join('\n\n')
  const content = { document: { page: { ...newNotebookPage('周报'), markdown }, history: [] } }
  await notebook.save({ id: 'long', base: undefined, content })
  await open('周报')
  const passage = page.getByText(/^第 30 段/)
  await expect.element(passage).toBeInTheDocument()
  passage.element().scrollIntoView()
  // Rounded, since the position may differ by a fraction after the text is laid out anew.
  const top = () => Math.round(passage.element().getBoundingClientRect().top)
  const before = top()
  onTestFinished(() => page.viewport(390, 844))
  await page.viewport(844, 390)
  // Polled, as the scroll position is put right only after the new layout.
  await expect.poll(top).toBe(before)
  await page.viewport(390, 844)
  await expect.poll(top).toBe(before)
})

test('a phone that has heard nothing from the relay yet doesn’t say that there are no notes', async () => {
  const { give, reply } = heldReply<Record<string, unknown>>()
  const notebook = new Notebook(JSON.stringify([randomId(), 'wss://relay.example.org']), {
    // Every request waits for the same reply, so the first sync stays unfinished.
    request: () => reply,
    onChanged: () => () => {},
    isSignedIn: () => true,
  })
  await render(<NotebookScreen notebook={notebook} onBack={() => {}} />)
  // What is on the device has been read by now, so only the relay's answer is missing.
  await vi.waitFor(() => expect(notebook.snapshot().loaded).toBe(true))
  const invitation = page.getByRole('heading', { name: '开始建立你的知识库' })
  await expect.element(page.getByText('加载中')).toBeInTheDocument()
  await expect.element(invitation).not.toBeInTheDocument()
  // An empty answer is what finally allows the invitation to start a notebook.
  give({ changes: [], sync_version: 0, hasMore: false })
  await expect.element(invitation).toBeVisible()
})

test('a new phone that can’t reach the relay doesn’t say that there are no notes', async () => {
  let isReached = false
  const notebook = new Notebook(JSON.stringify([randomId(), 'wss://relay.example.org']), {
    request: async () => {
      // Read at each request, so the same notebook fails first and succeeds after the retry.
      if (!isReached) throw new NotebookFailure('网络错误')
      return { changes: [], sync_version: 0, hasMore: false }
    },
    onChanged: () => () => {},
    isSignedIn: () => true,
  })
  await page.viewport(390, 844)
  await render(
    <div style={{ height: '100vh' }}>
      <NotebookScreen notebook={notebook} onBack={() => {}} />
    </div>,
  )
  const retry = page.getByRole('button', { name: '重试' })
  await expect.element(retry).toBeVisible()
  const invitation = page.getByRole('heading', { name: '开始建立你的知识库' })
  // Checked once the retry button is there, when the failure has already been noticed.
  await expect.element(invitation).not.toBeInTheDocument()
  isReached = true
  await retry.click()
  await expect.element(invitation).toBeVisible()
})

test('nothing is said to be missing while a new phone still gets its notes', async () => {
  const rest = heldReply<Record<string, unknown>>()
  const row = (id: string) => ({
    id,
    revision: 1,
    updatedAt: 1,
    content: { title: id, body: id, attachments: [] },
  })
  const notebook = new Notebook(JSON.stringify([randomId(), 'wss://relay.example.org']), {
    // The first part says that more is to come, and whatever is asked next waits for rest.
    request: async (_, path) =>
      path.includes('since=0') ? { changes: [row('First')], sync_version: 1, hasMore: true } : rest.reply,
    onChanged: () => () => {},
    isSignedIn: () => true,
  })
  await page.viewport(390, 844)
  await render(
    <div style={{ height: '100vh' }}>
      <NotebookScreen notebook={notebook} onBack={() => {}} />
    </div>,
  )
  const first = page.getByRole('button', { name: /^First/ })
  await expect.element(first).toBeVisible()
  await page.getByRole('searchbox', { name: '搜索笔记' }).fill('Second')
  await expect.element(first).not.toBeInTheDocument()
  // Looked up at once instead of waited for: the list is already empty here, and the sync is still
  // unfinished.
  expect(page.getByText('暂无相关笔记').elements()).toEqual([])
  // The search stays filled in, so the second note shows up as its match.
  rest.give({ changes: [row('Second')], sync_version: 2, hasMore: false })
  await expect.element(page.getByRole('button', { name: /^Second/ })).toBeVisible()
})

test('an open note goes on telling how long ago it was written', async () => {
  // setTimeout stays real, so waiting goes on as usual. Month 11 is December, and the clock stands
  // at 09:00.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: new Date(2026, 11, 1, 9) })
  onTestFinished(() => void vi.useRealTimers())
  const { open } = await openNotebook('First')
  await open('First')
  const told = page.getByRole('article').getByText(/ · 1 字$/)
  await expect.element(told).toHaveTextContent(/^刚刚/)
  vi.advanceTimersByTime(3 * 60_000)
  // Three minutes on, the text changes from 'just now' to the time of writing, with no edit to
  // cause a new render.
  await expect.element(told).toHaveTextContent(/^09:00/)
})

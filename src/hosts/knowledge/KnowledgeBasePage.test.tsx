/*
 * Drives the whole knowledge base page in a real browser against a fake controller whose command
 * function plays the computer. Many tests hold an answer back in a promise, leave or unmount the
 * page, and settle it afterwards, to see that late results and failures still reach the user and
 * disturb nothing else. What must outlast a visit can't live in the page's own state, so these
 * tests mount it again or look for a message after it has gone.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { chooseFiles, downloadBlob } from '#platform/browserFiles.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { announce } from '#ui/announce.ts'
import { ArmedButton } from './ArmedButton.tsx'
import { KnowledgeBasePage } from './KnowledgeBasePage.tsx'

// With spy the real functions go on working while their calls are recorded, and a test may replace
// the answer of a single call.
vi.mock('#platform/browserFiles.ts', { spy: true })
vi.mock('#ui/announce.ts', { spy: true })
setLocale('zh')

/** Of somebody with these computers. */
async function openPage(
  username: string,
  command: (method: string, ...asked: never[]) => unknown,
  more = {},
) {
  // The returned go changes whether the computer can be reached, as a lost and restored connection
  // would.
  const { ctl, go } = testReach(username)
  const controller = {
    ...ctl,
    hosts: [{ device: 'pc', name: '书房', online: true }],
    moduleHosts: [],
    cloudModuleHosts: async () => [],
    // Being async, it turns an error thrown by a test's command into a rejected promise, as a
    // refusing computer would give.
    command: async (...asked: [string, ...never[]]) => command(...asked),
    ...more,
  } as unknown as MultiNodeController
  const { unmount } = await render(<KnowledgeBasePage ctl={controller} onBack={() => {}} />)
  return { go, unmount }
}

/**
 * A plain string has to be the whole name, so '删除' doesn't find '删除知识库'; a pattern is needed where
 * the name goes on.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })

test('questions that failed to load with the connection are there once it is back', async () => {
  const pair = { id: 'q', question: '几点关门？', answer: '十点' }
  const pairs = vi.fn(async () => ({ qa: [pair] }))
  // Just the first request fails; later ones get the pair.
  pairs.mockRejectedValueOnce(new Error('连接已断开'))
  const { go } = await openPage('ann', (method) =>
    method === 'kb.qaList' ? pairs() : { libraries: [{ id: 'a', name: '制度' }], docs: [] },
  )
  await page.getByRole('button', { name: '制度' }).click()
  await page.getByRole('radio', { name: '问答 0' }).click()
  await expect.element(page.getByText('连接已断开')).toBeVisible()
  go('no link')
  // Lets a frame pass with the link down. Without it the two changes could fall into one render,
  // and the page would see no return.
  await new Promise(requestAnimationFrame)
  go('there')
  await expect.element(page.getByText('几点关门？')).toBeVisible()
  expect(page.getByText('连接已断开').elements()).toEqual([])
})

test('what another device adds is there, and takes no refusal away', async () => {
  const qa = [{ id: 'q', question: '几点关门？', answer: '十点' }]
  await openPage('bea', (method) => {
    if (method === 'kb.qaDelete') throw new Error('磁盘已满')
    return { libraries: [{ id: 'a', name: '制度' }], docs: [], qa }
  })
  await button(/^制度/).click()
  await page.getByRole('radio', { name: /^问答/ }).click()
  await button('删除').click()
  await button('确认').click()
  await expect.element(page.getByText('磁盘已满')).toBeVisible()
  // The command hands out this same array, so the next reading has the new pair; the focus event
  // is what prompts it.
  qa.push({ id: 'r', question: '几点开门？', answer: '八点' })
  window.dispatchEvent(new Event('focus'))
  await expect.element(page.getByText('几点开门？')).toBeVisible()
  // The list was read anew in between, and the refusal must not go with the old one.
  await expect.element(page.getByText('磁盘已满')).toBeVisible()
})

test('a file that is on its way keeps its library open, until the user lets go of it', async () => {
  // A chunk that is never answered keeps the upload at 0% for the whole test. The library is named
  // after the host asked, which tells the two computers apart.
  const command = (method: string, _params: object, _ms: number, host: string) =>
    method === 'fs.writeChunk'
      ? new Promise(() => {})
      : { libraries: [{ id: host, name: `制度 ${host}` }], inboxDir: '/in', docs: [] }
  const hosts = [
    { device: 'pc', name: '书房', online: true },
    { device: 'mac', name: '客厅', online: true },
  ]
  await openPage('ann', command, { hosts })
  const upload = async () => {
    vi.mocked(chooseFiles).mockResolvedValueOnce([new File(['a'], 'a.pdf')])
    await page.getByRole('button', { name: '制度 pc' }).click()
    await button('上传文档').click()
    await expect.element(page.getByText('上传中：a.pdf 0%')).toBeVisible()
  }
  const goBack = () => button('返回').click()
  const change = async () => {
    await page.getByRole('button', { name: /切换/ }).click()
    await page.getByRole('button', { name: '客厅' }).click()
  }
  const answer = (text: string) => page.getByRole('alertdialog').getByRole('button', { name: text }).click()
  await upload()
  // Both ways out are tried and called off first; the same upload has to survive the two of them.
  for (const leave of [change, goBack]) {
    await leave()
    await answer('取消')
    await expect.element(page.getByRole('heading', { name: '制度 pc' })).toBeVisible()
  }
  await goBack()
  await answer('退出')
  await upload()
  await change()
  await answer('退出')
  await expect.element(page.getByRole('button', { name: '制度 mac' })).toBeVisible()
})

test.each([
  ['comes', 1],
  ['is told of when it fails', 0],
])('the original of a document %s though its library is left', async (_, saved) => {
  // Both rows share this spy: a download counted in the first would break the zero expected in the
  // second.
  vi.mocked(downloadBlob).mockReset()
  // Replaced as soon as the promise below is made, so the test chooses when the piece arrives,
  // here after the library was left.
  let answer = () => {}
  const piece = new Promise((resolve, reject) => {
    answer = () => (saved ? resolve({ bytes: 1, dataBase64: 'YQ==' }) : reject(new Error('磁盘读取失败')))
  })
  const answers: Record<string, unknown> = {
    'kb.docOriginal': { path: '/docs/a.pdf', filename: 'a.pdf' },
    'fs.stat': { name: 'a.pdf', size: 1 },
    'fs.readChunk': piece,
  }
  const library = {
    libraries: [{ id: 'a', name: '制度' }],
    docs: [{ id: 'd', filename: 'a.pdf', status: 'ready' }],
  }
  // Methods without an answer of their own get the library, which serves both the list and the
  // documents.
  await openPage('dan', (method) => answers[method] ?? library)
  await button(/^制度/).click()
  await page.getByRole('button', { name: /a\.pdf/ }).click()
  await expect.element(page.getByText('下载中：a.pdf 0%')).toBeVisible()
  await button('返回').click()
  await button(/^制度/).click()
  await expect.element(page.getByText('下载中：a.pdf 0%')).toBeVisible()
  await button('返回').click()
  answer()
  // A failure is told on the list of libraries, so it has to name the file.
  if (saved) await vi.waitFor(() => expect(downloadBlob).toHaveBeenCalledOnce())
  else await expect.element(page.getByText('a.pdf: 磁盘读取失败')).toBeVisible()
  await button(/^制度/).click()
  await expect.element(page.getByText('全部文档')).toBeVisible()
  expect(page.getByText(/下载中/).elements()).toEqual([])
  expect(downloadBlob).toHaveBeenCalledTimes(saved)
})

test('whoever leaves is told which library couldn’t be made or renamed', async () => {
  // Takes the reject function of the latest create or rename request, so each must be refused
  // before the next is sent.
  let refuse = (_: Error) => {}
  const open = () =>
    openPage('eve', (method) =>
      /create|rename/.test(method)
        ? new Promise((_, reject) => (refuse = reject))
        : { libraries: [{ id: 'a', name: '制度' }], docs: [] },
    )
  const name = page.getByRole('textbox', { name: '知识库名字' })
  const making = await open()
  await button('新建知识库').click()
  await name.fill('菜谱')
  await button('建').click()
  // The page is gone before the refusal comes, so the message has to be shown by something outside
  // it.
  await making.unmount()
  refuse(new Error('磁盘已满'))
  await expect.element(page.getByText('菜谱: 磁盘已满')).toBeVisible()

  const renaming = await open()
  await button(/^制度/).click()
  await button('更多操作').click()
  await page.getByRole('menuitem', { name: '设置' }).click()
  await name.fill('规章')
  await button('改名').click()
  await renaming.unmount()
  refuse(new Error('名字已存在'))
  // Names the library as it is still called, not by the '规章' that was refused.
  await expect.element(page.getByText('制度: 名字已存在')).toBeVisible()
})

test('a library that is deleted late closes no other one', async () => {
  let answer = (_: unknown) => {}
  await openPage('bob', (method) =>
    method === 'kb.delete'
      ? new Promise((resolve) => (answer = resolve))
      : { libraries: ['制度', '菜谱'].map((name) => ({ id: name, name })), docs: [] },
  )
  await page.getByRole('button', { name: '制度' }).click()
  await page.getByRole('button', { name: '更多操作' }).click()
  await page.getByRole('menuitem', { name: '设置' }).click()
  await page.getByRole('button', { name: '删除知识库' }).click()
  await page.getByRole('button', { name: /^再点一次/ }).click()
  const back = page.getByRole('button', { name: '返回' })
  // The first press leaves the settings, the second the library.
  await back.click()
  await back.click()
  await page.getByRole('button', { name: '菜谱' }).click()
  answer({})
  // The heading is right from the start, so an immediate check would pass whatever happened.
  // Twenty turns of the event loop give the late answer time to do harm.
  for (let turns = 0; turns < 20; turns++) await new Promise((resolve) => setTimeout(resolve))
  await expect.element(page.getByRole('heading', { name: '菜谱' })).toBeVisible()
})

test('a pair that is being added can be neither changed nor added again by whoever returns, until that has failed', async () => {
  const pairs: object[] = []
  const answers: { done: () => void; refuse: () => void }[] = []
  const command = (method: string, params: object) => {
    if (method !== 'kb.qaAdd') return { libraries: [{ id: 'a', name: '制度' }], docs: [], qa: [...pairs] }
    return new Promise((resolve, reject) => {
      // The id is taken before the push, so the first pair gets '0'. A pair exists for later
      // readings only once done was called.
      const done = () => resolve(pairs.push({ id: String(pairs.length), ...params }))
      answers.push({ done, refuse: () => reject(new Error('磁盘已满')) })
    })
  }
  const question = page.getByRole('textbox', { name: '问题' })
  const visit = async () => {
    const { unmount } = await openPage('cai', command)
    await button(/^制度/).click()
    await page.getByRole('radio', { name: /^问答/ }).click()
    return unmount
  }
  const add = async () => {
    // Waits until the request has arrived, or the page could be left, or answers be read, too
    // early.
    const count = answers.length
    await button('添加').click()
    await vi.waitFor(() => expect(answers).toHaveLength(count + 1))
  }
  let leave = await visit()
  await button('添加问答').click()
  await question.fill('几点关门？')
  await page.getByRole('textbox', { name: '答案' }).fill('十点')
  await add()
  await leave()

  leave = await visit()
  // While the request is pending the form is open on return without a press, with its text locked.
  await expect.element(question).toHaveValue('几点关门？')
  await expect.element(question).toHaveAttribute('readonly')
  await expect.element(button('取消')).toBeDisabled()
  answers[0]!.refuse()
  await expect.element(page.getByText('磁盘已满')).toBeVisible()
  // The refusal unlocked the form; filling a field that is still readonly would fail.
  await question.fill('周末几点关门？')
  await add()
  answers[1]!.done()
  await expect.element(button(/^周末几点关门？/)).toBeVisible()
  await expect.element(question).not.toBeInTheDocument()

  await button('添加问答').click()
  await question.fill('几点开门？')
  await page.getByRole('textbox', { name: '答案' }).fill('八点')
  await add()
  await leave()
  answers[2]!.refuse()
  await expect.element(page.getByText('几点开门？: 磁盘已满')).toBeVisible()
  // Nothing is pending now, so the form has to be opened first, and the refused text is still in
  // it.
  await visit()
  await button('添加问答').click()
  await expect.element(question).toHaveValue('几点开门？')
})

test('whoever goes on after the first press has deleted nothing, and is asked anew', async () => {
  const onConfirm = vi.fn()
  // Earlier tests pressed such buttons as well, and the calls are compared as a whole below.
  vi.mocked(announce).mockClear()
  await render(
    <>
      <ArmedButton label="删除" armedLabel="确认" onConfirm={onConfirm} />
      <input />
    </>,
  )
  // A tap on an iPhone gives a button no focus, and neither does this.
  const tap = () => (page.getByRole('button').element() as HTMLElement).click()
  tap()
  await expect.element(page.getByRole('button', { name: '确认' })).toBeVisible()
  // Moving the focus disarms the button, which works because the press had focused it.
  await page.getByRole('textbox').click()
  await expect.element(page.getByRole('button', { name: '删除' })).toBeVisible()
  tap()
  await expect.element(page.getByRole('button', { name: '确认' })).toBeVisible()
  expect(onConfirm).not.toHaveBeenCalled()
  // Both times, for those who don't see the button change.
  expect(vi.mocked(announce).mock.calls).toEqual([['删除 · 确认'], ['删除 · 确认']])
  // Still armed from the tap before, with no blur in between, so this one confirms.
  tap()
  expect(onConfirm).toHaveBeenCalledOnce()
})

import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { noteTags } from '#shared/notebook/saveText.ts'
import { SaveToNotebookButton } from './SaveToNotebookButton.tsx'
import { saveToNotebookWithToast } from './saveToNotebook.ts'

setLocale('zh')

const button = page.getByRole('button', { name: '保存到笔记本' })
const ann = { account: 'ann', username: 'ann' }
const signedIn = { ...ann, httpAuth: () => ({ base: 'https://relay.example.org', token: 'secret' }) }

afterEach(() => vi.unstubAllGlobals())

test.each([
  ['已保存到笔记本', '回答'],
  ['已保存到笔记本，不含图片和文件', '回答\n\nmedia:/Users/ann/a.png'],
])('the button rests while its text is saved, then tells the outcome: %s', async (outcome, text) => {
  let answer = (_: Response) => {}
  const fetched = vi.fn((_: string, init: RequestInit) => {
    expect(init.body).toContain('回答')
    return new Promise<Response>((resolve) => (answer = resolve))
  })
  vi.stubGlobal('fetch', fetched)
  await render(<SaveToNotebookButton ctl={signedIn} text={text} />)
  await button.click()
  await expect.element(button).toBeDisabled()
  await expect.poll(() => fetched.mock.calls.length).toBe(1)
  answer(Response.json({ id: JSON.parse(fetched.mock.calls[0]![1].body as string).id, revision: 1 }))
  await expect.element(page.getByText(outcome, { exact: true })).toBeVisible()
  await expect.element(button).toBeEnabled()
})

test('words of a chat are saved whole, whatever they look like', async () => {
  vi.stubGlobal('fetch', async (_: string, { body }: RequestInit) =>
    Response.json({ id: JSON.parse(body as string).id, revision: 1 }),
  )
  await saveToNotebookWithToast(signedIn, noteTags.chat, 'MEDIA: 报纸、电视')
  await expect.element(page.getByRole('status').last()).toHaveTextContent(/^已保存到笔记本$/)
})

test.each([
  ['a sign-in', { ...ann, httpAuth: () => null }, '请先登录'],
  ['a line', signedIn, '网络错误'],
])('without %s it says so', async (_, ctl, message) => {
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  await render(<SaveToNotebookButton ctl={ctl} text="回答" />)
  // It stays for a moment only, which may be over when the click returns.
  await Promise.all([expect.element(page.getByText(message)).toBeVisible(), button.click()])
})

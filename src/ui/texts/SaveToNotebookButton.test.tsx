import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { SaveToNotebookButton } from './SaveToNotebookButton.tsx'

setLocale('zh')

const button = page.getByRole('button', { name: '保存到笔记本' })
const ann = { account: 'ann', username: 'ann' }
const signedIn = { ...ann, httpAuth: () => ({ base: 'https://relay.example.org', token: 'secret' }) }

afterEach(() => vi.unstubAllGlobals())

test('the button rests while its text is saved, then tells the outcome', async () => {
  let answer = (_: Response) => {}
  const fetched = vi.fn((_: string, init: RequestInit) => {
    expect(init.body).toContain('回答')
    return new Promise<Response>((resolve) => (answer = resolve))
  })
  vi.stubGlobal('fetch', fetched)
  await render(<SaveToNotebookButton ctl={signedIn} text="回答" />)
  await button.click()
  await expect.element(button).toBeDisabled()
  await expect.poll(() => fetched.mock.calls.length).toBe(1)
  answer(Response.json({ id: JSON.parse(fetched.mock.calls[0]![1].body as string).id, revision: 1 }))
  await expect.element(page.getByRole('status')).toHaveTextContent('已保存到笔记本')
  await expect.element(button).toBeEnabled()
})

test('without a sign-in it says so', async () => {
  await render(<SaveToNotebookButton ctl={{ ...ann, httpAuth: () => null }} text="回答" />)
  // It stays for a moment only, which may be over when the click returns.
  await Promise.all([expect.element(page.getByText('请先登录')).toBeVisible(), button.click()])
})

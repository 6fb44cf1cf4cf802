/*
 * Checks in a browser that the button claims a copy only after one has succeeded, and that the
 * claim goes away by itself.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { CopyCodeButton } from './CopyCodeButton.tsx'

setLocale('zh')

test('code is said to be copied only when it is on the clipboard', async () => {
  // Both ways to the clipboard are closed: the modern one rejects, the old command reports false.
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('refused'))
  const copy = vi.spyOn(document, 'execCommand').mockReturnValue(false)
  const { container } = await render(<CopyCodeButton code="ls" copiedLabel="已复制" copiedFor={50} />)
  await page.getByRole('button', { name: '复制' }).click()
  await expect.poll(() => copy.mock.calls.length).toBe(1)
  // A wrong label would need a moment to be drawn, so a frame passes before the check.
  await new Promise(requestAnimationFrame)
  expect(container).toHaveTextContent('复制')
  expect(container).not.toHaveTextContent('已复制')

  write.mockResolvedValue()
  const seen: (string | null)[] = []
  // The label stands for only 50 ms, which polling could miss, so changes are recorded as they
  // happen.
  const changes = new MutationObserver(() => seen.push(container.textContent))
  changes.observe(container, { childList: true, characterData: true, subtree: true })
  await page.getByRole('button', { name: '复制' }).click()
  await expect.poll(() => seen).toEqual(['已复制', '复制'])
  expect(write).toHaveBeenLastCalledWith('ls')
})

/*
 * Draws a sound tree, breaks it and mends it again; the reload button has to stay, because nothing
 * in the boundary sets its failed state back.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { RenderErrorBoundary } from './RenderErrorBoundary.tsx'

const Screen = ({ broken }: { broken: boolean }) => {
  if (broken) throw new Error('no such field')
  return <p>内容</p>
}

const app = (broken: boolean) => (
  <RenderErrorBoundary>
    <Screen broken={broken} />
  </RenderErrorBoundary>
)

test('a tree that fails to draw gives way to a reload button for good', async () => {
  setLocale('zh')
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  const screen = await render(app(false))
  await screen.rerender(app(true))
  await expect.element(screen.getByRole('alert')).toHaveTextContent('页面暂时无法显示')
  // None of the stack's frames is a script directly under /assets/, so the location falls back to
  // "unknown".
  expect(error).toHaveBeenCalledWith('[render-failure] unknown')
  await screen.rerender(app(false))
  await expect.element(screen.getByRole('button', { name: '重新加载页面' })).toBeVisible()
  error.mockRestore()
})

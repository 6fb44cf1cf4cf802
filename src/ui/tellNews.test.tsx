import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { announce } from './announce.ts'
import { Notice } from './kit/Notice.tsx'
import { showToast } from './layers/toast.ts'

vi.mock('./announce.ts', () => ({ announce: vi.fn() }))

const told = () => vi.mocked(announce).mock.calls.flat()

beforeEach(() => void vi.mocked(announce).mockClear())

test('a notice that comes with its words is told once, and then tells by itself what becomes of it', async () => {
  const { rerender } = await render(<Notice>正在添加</Notice>)
  const notice = document.querySelector('[role="status"]')!
  expect(notice.ariaLive).toBe('off')
  await expect.poll(() => notice.ariaLive).toBeNull()
  await rerender(<Notice>已添加</Notice>)
  expect(told()).toEqual(['正在添加'])
})

test('what becomes of it at once is told as well', async () => {
  const { rerender } = await render(<Notice>正在添加</Notice>)
  await rerender(<Notice>已添加</Notice>)
  await expect.poll(told).toEqual(['正在添加', '已添加'])
})

test('a toast is told once; what is out of sight isn’t, nor an alert, which is heard without that', async () => {
  showToast('已保存')()
  await render(
    <>
      <div hidden>
        <Notice>已删除</Notice>
      </div>
      <Notice tone="danger">没网</Notice>
    </>,
  )
  expect(told()).toEqual(['已保存'])
})

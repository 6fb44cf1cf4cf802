import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { announce } from './announce.ts'
import { Notice } from './kit/Notice.tsx'
import { showToast } from './layers/toast.ts'

vi.mock('./announce.ts', () => ({ announce: vi.fn() }))

const told = () => vi.mocked(announce).mock.calls.flat()

beforeEach(() => void vi.mocked(announce).mockClear())

test('a notice that comes with its words is told once, and so is what becomes of it, but no count at each step', async () => {
  const { rerender } = await render(<Notice>正在添加 1/3</Notice>)
  // Screen readers that tell of it as well would say it twice.
  expect(document.querySelector('[role="status"]')!.ariaLive).toBe('off')
  await rerender(<Notice>正在添加 2/3</Notice>)
  await rerender(<Notice>已添加</Notice>)
  await expect.poll(told).toEqual(['正在添加 1/3', '已添加'])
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

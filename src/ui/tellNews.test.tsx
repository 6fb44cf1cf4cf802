import { useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { announce } from './announce.ts'
import { Button } from './kit/Button.tsx'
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

function Refusing() {
  const [error, setError] = useState('')
  return (
    <form>
      {error && <Notice tone="danger">{error}</Notice>}
      <Button kind="primary" onClick={() => setError('密码至少 8 位')}>
        确认
      </Button>
      <Button kind="primary" onClick={() => setError('两次输入不一致')}>
        再确认
      </Button>
    </form>
  )
}

test('whoever is refused again for the same reason hears it again, for the alert itself hasn’t changed', async () => {
  const { getByRole } = await render(<Refusing />)
  const confirm = getByRole('button', { name: '确认', exact: true })
  await confirm.click()
  await getByRole('button', { name: '再确认' }).click()
  await confirm.click()
  await expect.element(getByRole('alert')).toHaveTextContent('密码至少 8 位')
  expect(told()).toEqual([])
  await confirm.click()
  await expect.poll(told).toEqual(['密码至少 8 位'])
})

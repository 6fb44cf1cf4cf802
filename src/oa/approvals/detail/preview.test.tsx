import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { closeWith } from '#ui/layers/Over.tsx'
import { ApprovalFilePreview } from './ApprovalFilePreview.tsx'

test.each([
  ['video', 'a.mp4', 'video/mp4'],
  ['image', 'a.png', 'image/png'],
] as const)(
  'a %s that can’t be shown says so, and is fetched anew when asked to',
  async (kind, name, type) => {
    const file = new Blob(['broken'], { type })
    const load = vi.fn(async () => file)
    const source = { load, address: () => URL.createObjectURL(file), letGo: vi.fn() }
    const page = await render(
      <ApprovalFilePreview
        source={source}
        kind={kind}
        name={name}
        size={6}
        onClose={closeWith(vi.fn())}
        onSave={vi.fn()}
      />,
    )
    await expect.element(page.getByText('预览失败')).toBeVisible()
    expect(source.letGo).toHaveBeenCalledOnce()
    await page.getByRole('button', { name: '重试' }).click()
    await vi.waitFor(() => expect(load).toHaveBeenCalledTimes(2))
  },
)

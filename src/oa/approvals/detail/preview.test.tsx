/*
 * Checks in a browser what becomes of an approval's files when things go wrong or the page is
 * left: a preview whose bytes can't be shown, and a download that is still under way when its
 * component unmounts.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { saveFileFromBase64 } from '#files/phone/smallFiles.ts'
import { heldReply } from '#relay/testRelay.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { testOffice } from '../../testOffice.ts'
import { ApprovalAttachment } from './ApprovalAttachment.tsx'
import { ApprovalFilePreview } from './ApprovalFilePreview.tsx'

// With `spy` the module keeps its exports but records their calls, so a test can replace the
// saving and count it.
vi.mock('#files/phone/smallFiles.ts', { spy: true })

afterEach(() => vi.unstubAllGlobals())

test.each([
  ['video', 'a.mp4', 'video/mp4'],
  ['image', 'a.png', 'image/png'],
] as const)(
  'a %s that can’t be shown says so, and is fetched anew when asked to',
  async (kind, name, type) => {
    // Loading succeeds here; it is the content that no video or image element can decode.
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
    // The source has to be let go once by the time the failure shows, before anybody asks for a
    // second try.
    expect(source.letGo).toHaveBeenCalledOnce()
    await page.getByRole('button', { name: '重试' }).click()
    await vi.waitFor(() => expect(load).toHaveBeenCalledTimes(2))
  },
)

test.each([
  ['comes', new Response('x'), 1, undefined],
  ['is told of when it fails', new Response('', { status: 500 }), 0, '下载失败合同.zip'],
])('an attachment that is saved while its approval is left %s', async (_, answer, saved, told) => {
  // The reset clears the calls of the row before, which the count at the end would otherwise
  // include.
  vi.mocked(saveFileFromBase64).mockReset().mockResolvedValue()
  // The reply stays pending until `give` is called, so the unmounting surely falls within the
  // download.
  const { give, reply } = heldReply<Response>()
  const { organisation } = testOffice({})
  vi.stubGlobal('fetch', () => reply)
  const attachment = (
    <ApprovalAttachment
      organisation={organisation}
      approval="a1"
      file="f1"
      name="合同.zip"
      size={1}
      isPicture={false}
    />
  )
  const first = await render(attachment)
  await page.getByRole('button', { name: '预览 合同.zip' }).click()
  await page.getByRole('button', { name: '保存' }).click()
  await first.unmount()
  // A fresh instance has to show the download that the first one began, so that state can't live
  // in the component.
  const second = await render(attachment)
  await expect.element(page.getByText('下载中…')).toBeVisible()
  give(answer)
  if (told) await expect.element(page.getByRole('status')).toHaveTextContent(told)
  // The count below is read once without waiting, so the progress text has to go first.
  await expect.element(second.getByText('下载中…')).not.toBeInTheDocument()
  expect(saveFileFromBase64).toHaveBeenCalledTimes(saved)
})

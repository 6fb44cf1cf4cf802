/*
 * Tests the card of a chat file in a real browser page, with the look at the file and its download
 * replaced by mocks. Replies are held back and given by hand, so a test decides what happens
 * before and after a tap or an unmount.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { heldReply } from '#relay/testRelay.ts'
import { type Account, ChatCtlContext } from '../contexts.ts'
import type { FileFacts } from './AttachedFile.ts'
import { ImFileAttachmentCard } from './ImFileAttachmentCard.tsx'

/**
 * vi.mock is lifted above the imports, so the mocks it uses have to be made in vi.hoisted.
 */
const { look, bring } = vi.hoisted(() => ({ look: vi.fn(), bring: vi.fn() }))
vi.mock('#files/relay/imFileInfo.ts', () => ({ imFileInfo: look }))
// With Error in the place of ChatFileGone, whatever Error a test throws is an instance of it.
vi.mock('#files/relay/downloadChatFile.ts', () => ({ downloadChatFile: bring, ChatFileGone: Error }))

beforeEach(() => void vi.clearAllMocks())

const ctl = { username: 'demo', account: 'demo', httpAuth: () => null } as unknown as Account
const card = (name: string) => (
  <ChatCtlContext value={ctl}>
    <ImFileAttachmentCard fileId="f1" name={name} />
  </ChatCtlContext>
)

test('a file that is being saved comes on when its conversation is left, and whoever returns sees it', async () => {
  look.mockResolvedValue({ size: 1000 })
  const { give, reply } = heldReply<unknown>()
  bring.mockReturnValue(reply)
  const first = await render(card('素材.zip'))
  await page.getByRole('button', { name: '素材.zip' }).click()
  await vi.waitFor(() => expect(bring).toHaveBeenCalledOnce())
  const { onProgress, signal } = bring.mock.lastCall![2]
  await first.unmount()
  // Progress arrives while no card is mounted; the second card has to show it all the same.
  onProgress(40)
  const second = await render(card('素材.zip'))
  await expect.element(page.getByText('下载中 40%', { exact: true })).toBeVisible()
  await second.unmount()
  expect(signal.aborted).toBe(false)
  // Fails the download after both cards are gone, so the message has to come from outside them.
  give(Promise.reject(new Error('连接已断开')))
  await expect.element(page.getByRole('status')).toHaveTextContent('连接已断开素材.zip')
})

test('a large file that is tapped before its size is known gets the time that it needs', async () => {
  const { give, reply } = heldReply<FileFacts>()
  look.mockReturnValue(reply)
  // Never settles: the test looks at what the download was called with, not at its end.
  bring.mockReturnValue(new Promise(() => {}))
  await render(card('素材.zip'))
  await page.getByRole('button', { name: '素材.zip' }).click()
  give({ size: 2e9 })
  await vi.waitFor(() => expect(bring).toHaveBeenCalled())
  expect(bring.mock.lastCall![2]).toMatchObject({ size: 2e9 })
})

import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { heldReply } from '#relay/testRelay.ts'
import { type Account, ChatCtlContext } from '../contexts.ts'
import type { FileFacts } from './AttachedFile.ts'
import { ImFileAttachmentCard } from './ImFileAttachmentCard.tsx'

const { look, bring } = vi.hoisted(() => ({ look: vi.fn(), bring: vi.fn() }))
vi.mock('#files/relay/imFileInfo.ts', () => ({ imFileInfo: look }))
vi.mock('#files/relay/downloadChatFile.ts', () => ({ downloadChatFile: bring, ChatFileGone: Error }))

test('a large file that is tapped before its size is known gets the time that it needs', async () => {
  const { give, reply } = heldReply<FileFacts>()
  look.mockReturnValue(reply)
  bring.mockReturnValue(new Promise(() => {}))
  const ctl = { username: 'demo', account: 'demo', httpAuth: () => null } as unknown as Account
  await render(
    <ChatCtlContext value={ctl}>
      <ImFileAttachmentCard fileId="f1" name="素材.zip" />
    </ChatCtlContext>,
  )
  await page.getByRole('button', { name: '素材.zip' }).click()
  give({ size: 2e9 })
  await vi.waitFor(() => expect(bring).toHaveBeenCalled())
  expect(bring.mock.lastCall![2]).toMatchObject({ size: 2e9 })
})

import { readFileSync } from 'node:fs'
import type { Sandbox } from '../sandbox/server.ts'
import { relayFilesOf } from '../sandbox/services/files/relayFiles.ts'
import { chatsOf } from '../sandbox/services/messaging/Chats.ts'
import { landscape } from '../sandbox/services/moments/landscape.ts'
import { expect, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

/** Lets Lin send files to somebody. */
function filesFromLin({ control, world }: Sandbox, account: string) {
  const { conv } = control({ action: 'message', account, from: 'lin', text: '看' }) as { conv: string }
  const chat = chatsOf(world).find(conv, world.accounts.get(account.toLowerCase())!)!
  return (name: string, bytes: Buffer, more: object = {}) => {
    const { id: fileId } = relayFilesOf(world).keep(name, bytes)
    const body = JSON.stringify({ fileId, name, size: bytes.length, ...more })
    chatsOf(world).post(chat, { sender: 'lin', type: 'file', body })
    return fileId
  }
}

test('a long press on a pile is for the picture on top', async ({ signedIn: page, sandbox, account }) => {
  const send = filesFromLin(sandbox, account.username)
  for (let i = 0; i < 3; i++) send(`山${i + 1}.png`, landscape(i), { batch: { id: 'walk', i, n: 3 } })
  await new Messenger(page).open(/林夏/)
  const pile = page.getByRole('group', { name: '3 张图片' })
  const { x, y } = (await pile.boundingBox())!
  await page.mouse.move(x + 150, y + 100)
  await page.mouse.down()
  await page.mouse.move(x + 50, y + 100, { steps: 5 })
  await page.mouse.up()
  await expect(pile).toContainText('2/3')
  const actions = page.getByRole('dialog', { name: '消息操作' })
  await page.mouse.down()
  await expect(actions).toContainText('山2.png')
  await page.mouse.up()
  await page.keyboard.press('Escape')
  await expect(actions).toBeHidden()
  await pile.click({ button: 'right' })
  await expect(actions).toContainText('山2.png')
})

test('a picture that was lost comes with the relay', async ({ signedIn: page, sandbox, account }) => {
  filesFromLin(sandbox, account.username)('山.png', landscape(1))
  await page.route('**/app/im/file/**', (route) => route.abort())
  await new Messenger(page).open(/林夏/)
  const picture = page.locator('[data-seq]').getByRole('button', { name: '山.png' })
  await expect(page.locator('[data-seq]').getByRole('img', { name: '山.png' })).toBeVisible()
  await expect(picture).toBeHidden()
  await page.unroute('**/app/im/file/**')
  sandbox.control({ action: 'cut', account: account.username, ms: 500 })
  await expect(picture).toBeVisible()
})

test('the video that was tapped last opens', async ({ signedIn: page, sandbox, account }) => {
  const send = filesFromLin(sandbox, account.username)
  const film = readFileSync('sandbox/computer/corridor.mp4')
  const slow = send('slow.mp4', film)
  send('quick.mp4', film)
  let end = () => {}
  const isOver = new Promise<void>((resolve) => {
    end = resolve
  })
  await page.route(`**/app/im/file/${slow}`, async (route) => {
    await isOver
    await route.continue()
  })
  await new Messenger(page).open(/林夏/)
  await page.getByRole('button', { name: /slow\.mp4/ }).click()
  await page.getByRole('button', { name: /quick\.mp4/ }).click()
  const quick = page.getByRole('dialog', { name: 'quick.mp4' })
  await expect(quick).toBeVisible()
  const isHere = page.waitForResponse(`**/app/im/file/${slow}`)
  end()
  await (await isHere).finished()
  await expect(quick).toBeVisible()
  await expect(page.getByRole('dialog', { name: 'slow.mp4' })).toBeHidden()
})

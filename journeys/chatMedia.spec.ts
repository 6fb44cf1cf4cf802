/*
 * Sends pictures, films and documents through a chat and checks how they open, recover and are
 * deleted. filesFromLin writes straight into the sandbox's stores, keeping the bytes first and
 * then posting a message that names them by id, so a chat can be filled before the page opens it.
 * Where a transfer has to fail, wait or never end, a route on the page sees to it. Such a route is
 * set before the action that causes the request.
 */
import { readFileSync } from 'node:fs'
import type { Sandbox } from '../sandbox/server.ts'
import { relayFilesOf } from '../sandbox/services/files/relayFiles.ts'
import { chatsOf } from '../sandbox/services/messaging/Chats.ts'
import { landscape } from '../sandbox/services/moments/landscape.ts'
import { expect, holdBack, signIn, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

/** Lets Lin send files to somebody. */
function filesFromLin({ control, world }: Sandbox, account: string) {
  // The text message is sent for the conv it returns, by which the chat is then found. Accounts
  // are looked up by their names in lower case.
  const { conv } = control({ action: 'message', account, from: 'lin', text: '看' }) as { conv: string }
  const chat = chatsOf(world).find(conv, world.accounts.get(account.toLowerCase())!)!
  return (name: string, bytes: Buffer, more: object = {}) => {
    const { id: fileId } = relayFilesOf(world).keep(name, bytes)
    // more comes last, so it can replace the real size as well as add fields such as batch.
    const body = JSON.stringify({ fileId, name, size: bytes.length, ...more })
    chatsOf(world).post(chat, { sender: 'lin', type: 'file', body })
    return fileId
  }
}

test('a long press on a pile is for the picture on top', async ({ signedIn: page, sandbox, account }) => {
  const send = filesFromLin(sandbox, account.username)
  // The three messages share one batch id and count from 0 to 2 of 3, which makes them one pile.
  // The names count from 1, so the second picture, with i at 1, is 山2.png.
  for (let i = 0; i < 3; i++) send(`山${i + 1}.png`, landscape(i), { batch: { id: 'walk', i, n: 3 } })
  await new Messenger(page).open(/林夏/)
  const pile = page.getByRole('group', { name: '3 张图片' })
  const { x, y } = (await pile.boundingBox())!
  // Drags 100 pixels to the left, in steps so that the page sees a movement, and the pile turns to
  // its second picture.
  await page.mouse.move(x + 150, y + 100)
  await page.mouse.down()
  await page.mouse.move(x + 50, y + 100, { steps: 5 })
  await page.mouse.up()
  await expect(pile).toContainText('2/3')
  const actions = page.getByRole('dialog', { name: '消息操作' })
  // The button stays down, without moving, until the actions appear: this is the long press.
  // Releasing it earlier would make it a tap.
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
  // While the file cannot be had there is an image of that name but no button; the button comes
  // with the picture itself.
  await expect(picture).toBeHidden()
  await page.unroute('**/app/im/file/**')
  // Lifting the block gives the page no reason to try again. The short cut makes it connect anew,
  // and that is when the picture has to be fetched.
  sandbox.control({ action: 'cut', account: account.username, ms: 500 })
  await expect(picture).toBeVisible()
})

test('a file comes to a page that has stayed open over an update of the app', async ({
  signedIn: page,
  sandbox,
  account,
}) => {
  filesFromLin(sandbox, account.username)('账本.zip', Buffer.from('PK'))
  await new Messenger(page).open(/林夏/)
  const file = page.locator('[data-seq]').getByRole('button', { name: /账本\.zip/ })
  await expect(file).toBeVisible()
  // From now on the page's scripts and styles can no longer be fetched, as when an update has
  // replaced them. The download has to manage with what is already loaded.
  await page.route('**/assets/**', (route) => route.fulfill({ status: 404 }))
  const download = page.waitForEvent('download')
  await file.click()
  expect((await download).suggestedFilename()).toBe('账本.zip')
})

test('the video that was tapped last opens', async ({ signedIn: page, sandbox, account }) => {
  const send = filesFromLin(sandbox, account.username)
  const film = readFileSync('sandbox/computer/corridor.mp4')
  const slow = send('slow.mp4', film)
  send('quick.mp4', film)
  // Both films have the same bytes, so the slow one is held back by its file id.
  const end = await holdBack(page, `**/app/im/file/${slow}`)
  await new Messenger(page).open(/林夏/)
  await page.getByRole('button', { name: /slow\.mp4/ }).click()
  await page.getByRole('button', { name: /quick\.mp4/ }).click()
  const quick = page.getByRole('dialog', { name: 'quick.mp4' })
  await expect(quick).toBeVisible()
  // The wait is set up before the film is released, so the response cannot slip past. finished
  // then waits for the whole body, as only after that could the late film push the quick one
  // aside.
  const isHere = page.waitForResponse(`**/app/im/file/${slow}`)
  end()
  await (await isHere).finished()
  await expect(quick).toBeVisible()
  await expect(page.getByRole('dialog', { name: 'slow.mp4' })).toBeHidden()
})

test('a document that is too large for the app opens in the iPhone’s own previewer; a record tells what is here', async ({
  app: page,
  sandbox,
  account,
}) => {
  const { world } = sandbox
  const size = 80 * 1024 * 1024
  // Five bytes are kept, but the message claims 80 MB, or 83,886,080 bytes. The claim is enough to
  // make the document too large for the app.
  const fileId = filesFromLin(sandbox, account.username)('图纸.pdf', Buffer.from('%PDF-'), { size })
  const owner = world.accounts.get(account.username.toLowerCase())!
  const [chat] = chatsOf(world).of(owner)
  // The record holds the file's body as a string within its own JSON, so it is encoded twice.
  const body = JSON.stringify({ fileId, name: '图纸.pdf', size })
  const items = [{ sender: 'lin', type: 'file', body, at: Date.now() }]
  chatsOf(world).post(chat!, {
    sender: 'lin',
    type: 'record',
    body: JSON.stringify({ record: { title: '周会', items } }),
  })
  await page.goto(`${sandbox.url}/?shell=ios`)
  await page.getByRole('button', { name: '同意', exact: true }).click()
  await signIn(page, account)
  await new Messenger(page).open(/林夏/)
  await page.getByRole('button', { name: /周会/ }).last().click()
  await expect(page.getByText('未下载', { exact: true }).last()).toBeInViewport()
  await page.getByRole('button', { name: '图纸.pdf' }).last().click()
  await expect(page.getByRole('heading', { name: 'Opened in another app' })).toBeVisible()
  await page.getByRole('button', { name: 'Back to the app' }).click()
  // Back from the previewer, the same record must still be open and in view, now with the file
  // marked as downloaded.
  await expect(page.getByText('已下载', { exact: true }).last()).toBeInViewport()
})

test('files for an assistant leave together, and are stopped and deleted together', async ({
  signedIn: page,
  sandbox: { world },
  account,
}) => {
  const owner = world.accounts.get(account.username.toLowerCase())!
  const chat = chatsOf(world).private(owner, { host: 'pc-studio', name: '你的助理' })
  chatsOf(world).post(chat, { sender: 'agent:assistant:pc-studio', agent: true, body: '好了叫我' })
  // The handler neither answers nor passes the request on, so the uploads never end and the files
  // stay in preparation until they are cancelled.
  await page.route('**/app/im/upload**', () => {})
  const chats = new Messenger(page)
  await chats.open(/Studio Mac/)
  await chats.field.fill('@')
  await expect(page.getByRole('option').first()).toBeVisible()
  await chats.field.fill('看看这两份')
  const names = ['一月.pdf', '二月.pdf']
  // A DataTransfer can only be made inside the page, so a handle to it is passed on to the drop
  // event.
  const files = await page.evaluateHandle((names) => {
    const transfer = new DataTransfer()
    for (const name of names) transfer.items.add(new File(['账'], name))
    return transfer
  }, names)
  await page.locator('.im-thread-page').dispatchEvent('drop', { dataTransfer: files })
  await chats.field.press('Enter')
  await page.getByRole('button', { name: '同意', exact: true }).click()
  const preparing = page.getByRole('status').filter({ hasText: '正在准备附件，全部就绪后发送' })
  await expect(preparing).toContainText('1 / 2')
  for (const name of names)
    await expect(page.locator('[data-bubble]').filter({ hasText: name })).toBeVisible()
  // The files have no cancel button of their own; the one in the status stops them all.
  await expect(page.locator('[data-bubble]').getByRole('button', { name: '取消' })).toHaveCount(0)
  await page.waitForTimeout(600)
  await preparing.getByRole('button', { name: '取消' }).click()
  const remove = page.getByRole('button', { name: '删除这条' })
  // Three messages: the text and the two files.
  await expect(remove).toHaveCount(3)
  await page.waitForTimeout(600)
  // The first attempt is called off at the question and must leave all three. The second is
  // confirmed, and deleting one takes the other two along.
  await remove.last().click()
  await page.getByRole('button', { name: '取消', exact: true }).click()
  await expect(remove).toHaveCount(3)
  await remove.last().click()
  await page.getByRole('button', { name: '删除', exact: true }).last().click()
  await expect(remove).toHaveCount(0)
  await expect(page.getByText('看看这两份')).toHaveCount(0)
})

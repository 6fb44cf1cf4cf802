/*
 * Sends sample photos and films through the app in Playwright and checks whether the bytes that
 * reach the sandbox still tell where they were taken. `sunset` makes the samples, `placesIn` wraps
 * the two stores that keep files and notes one boolean per sample, and the tests compare that list
 * with what they expect. Chats, tasks, group files, moments, claims and stickers must get `false`;
 * the own drive and the own assistant get the original. Since the wrappers see just what is kept
 * after they are set, `placesIn` has to be called before the sending it is to watch.
 */
import { readFileSync } from 'node:fs'
import type { Locator, Page } from '@playwright/test'
import { filesOf } from '../sandbox/computer/files.ts'
import type { Sandbox } from '../sandbox/server.ts'
import { contentsOf } from '../sandbox/services/drive/contents.ts'
import { relayFilesOf } from '../sandbox/services/files/relayFiles.ts'
import { chatsOf } from '../sandbox/services/messaging/Chats.ts'
import { favouritesOf } from '../sandbox/services/stickers/state.ts'
import { Conversation } from './Conversation.ts'
import { expect, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

/** Taken at 52° 31′ N, 13° 24′ E, as both tell. Of a photo that the relay has already nothing would be sent. */
const sunset = (ending: 'jpg' | 'mp4', name = '日落') => ({
  name: `${name}.${ending}`,
  mimeType: ending === 'jpg' ? 'image/jpeg' : 'video/mp4',
  buffer: Buffer.concat([
    readFileSync(`src/files/place/samples/sunset.${ending}`),
    Buffer.from(ending === 'jpg' ? name : ''),
  ]),
})

/**
 * One trace is enough to count as telling. Read as latin1, each character of a trace stands for
 * one byte, so the trace with zero bytes is compared with the raw file like the two words are.
 */
const tellsPlace = (file: Buffer) =>
  ['GPSLatitude', 'loci', '\0\0\0\x34\0\0\0\x01'].some((trace) => file.includes(trace, 0, 'latin1'))

/** Whether the sunsets that the relay gets from now on tell where they were taken, in their order. */
function placesIn({ world }: Sandbox) {
  // This same array is handed out and goes on filling, so a test that polls it sees files that
  // arrive later.
  const told: boolean[] = []
  // Files without the marker `Sunset` are left out, so other uploads of the app don't disturb the
  // expected order.
  const look = (file: Buffer) => file.includes('Sunset') && told.push(tellsPlace(file))
  const [chats, drive] = [relayFilesOf(world), contentsOf(world)]
  // The original `keep` of the chats is bound because it is called below as a bare function and
  // would otherwise lose its `this`.
  const [keepOfChats, keepOfDrive] = [chats.keep.bind(chats), drive.keep]
  // The arguments pass through untouched and the result is returned, so the app notices no
  // difference. The second argument holds the bytes, the first one the name.
  chats.keep = (...file) => {
    look(file[1])
    return keepOfChats(...file)
  }
  drive.keep = (content) => {
    look(content.bytes)
    return keepOfDrive(content)
  }
  return told
}

/**
 * Works for whatever button opens a file chooser, and returns once the files are set, which may be
 * well before they are sent.
 */
async function choose(page: Page, button: Locator, ...files: ReturnType<typeof sunset>[]) {
  // Waiting has to begin before the click, or the event could pass unheard. That is why the
  // promise is awaited only after it.
  const chooser = page.waitForEvent('filechooser')
  await button.click()
  await (await chooser).setFiles(files)
}

test('people get photos and films without the place, in whatever way they are sent', async ({
  signedIn: page,
  account,
  sandbox,
}) => {
  // Triples the time limit, since one test walks through four parts of the app.
  test.slow()
  sandbox.control({ action: 'busyWorkbench', account: account.username })
  // One list serves the whole test; `arrived` empties it after each step.
  const told = placesIn(sandbox)
  // Polls until the list equals the given places, one per file. For a photo and a film without
  // their place that is `[false, false]`; a missing or an additional file fails as well.
  const arrived = async (...places: boolean[]) => {
    await expect.poll(() => told).toEqual(places)
    // Empties the array in place, because the wrapped stores hold on to this very one. A new array
    // would stay empty for good.
    told.length = 0
  }
  const chats = new Messenger(page)
  const button = (name: string) => page.getByRole('button', { name, exact: true })

  await test.step('in a chat: chosen, pasted and dropped', async () => {
    await chats.open(/门店月报/)
    await button('更多').last().click()
    await choose(page, page.getByRole('menuitem', { name: '文件' }), sunset('jpg'), sunset('mp4'))
    await chats.field.press('Enter')
    await arrived(false, false)
    for (const type of ['paste', 'drop']) {
      // Spread into plain numbers, the bytes can be handed to the page, which builds its own
      // `File` from them.
      const bytes = [...sunset('jpg').buffer]
      await chats.field.evaluate(
        (field, { bytes, type }) => {
          const given = new DataTransfer()
          given.items.add(new File([new Uint8Array(bytes)], '海.jpg', { type: 'image/jpeg' }))
          // The events bubble, so a handler further up hears them too, and can be cancelled, so
          // that the app may take over from the browser.
          const common = { bubbles: true, cancelable: true }
          field.dispatchEvent(
            type === 'drop'
              ? new DragEvent(type, { dataTransfer: given, ...common })
              : new ClipboardEvent(type, { clipboardData: given, ...common }),
          )
        },
        { bytes, type },
      )
      // The photo goes with the message, so it has to be sent before anything can be expected to
      // arrive.
      await chats.field.press('Enter')
      await arrived(false)
    }
  })

  await test.step('with a task', async () => {
    await button('工作台').click()
    await page
      .getByRole('region', { name: '工作台', exact: true })
      .getByRole('button', { name: '记任务' })
      .click()
    const drawer = page.getByRole('dialog', { name: '工作台面板切换' })
    await drawer.getByRole('textbox', { name: '新任务' }).fill('挑一张')
    await choose(page, drawer.getByRole('button', { name: '添加附件' }), sunset('jpg'), sunset('mp4'))
    await drawer.getByRole('button', { name: '添加', exact: true }).click()
    // Adding the task asks for a confirmation, and the files are looked for after it.
    await button('确认添加').click()
    await arrived(false, false)
    await drawer.getByRole('button', { name: '关闭' }).click()
    await page
      .getByRole('region', { name: '工作台', exact: true })
      .getByRole('button', { name: '返回' })
      .click()
  })

  await test.step('among the files of a group, also from the own drive, which keeps the original', async () => {
    await button('更多').first().click()
    await button('文档 / 表格 / 云盘').click()
    await page.getByRole('radio', { name: '群文件' }).click()
    await button('上传').click()
    await choose(page, button('上传文件').last(), sunset('jpg'), sunset('mp4'))
    await arrived(false, false)
    await button('返回').last().click()
    // Waits until a single back button is left, so that the next step back doesn't meet a view
    // that is still closing.
    await expect(button('返回')).toHaveCount(1)
    await chats.back()
    await chats.tab('我的').click()
    await page.getByRole('button', { name: /^云盘/ }).click()
    await button('新建').click()
    // Another name gives other bytes, as the name is appended to the photo. The relay thus can't
    // take it for the 日落 it got before.
    await choose(page, button('上传文件').last(), sunset('jpg', '清晨'))
    // The drive keeps the photo with its place; sharing it from there must then store a second
    // one, without.
    await arrived(true)
    await page.getByRole('button', { name: /^清晨.jpg/ }).click()
    await button('分享到群文件').click()
    await page
      .getByRole('dialog')
      .getByRole('button', { name: /门店月报/ })
      .click()
    await expect(page.getByText('已分享到群文件')).toBeVisible()
    await arrived(false)
    await chats.back()
  })

  await test.step('in a moment', async () => {
    await chats.show('朋友圈')
    await button('添加').click()
    await page.getByRole('menuitem', { name: '发朋友圈' }).click()
    await choose(page, button('添加图片或视频'), sunset('jpg'))
    await button('发表').click()
    await arrived(false)
  })
})

test('a film that an assistant has shown tells a friend its place only if the user wants that', async ({
  signedIn: page,
  account,
  sandbox,
}) => {
  const owner = sandbox.world.accounts.get(account.username.toLowerCase())!
  // The film is put on each computer of the account, so it doesn't matter which one the assistant
  // works on.
  for (const computer of owner.computers.values()) {
    const files = filesOf(computer)
    files.write(files.inHome('Videos/门店走廊.mp4'), sunset('mp4').buffer)
  }
  await new Messenger(page).tab('助理').click()
  const field = page.getByRole('textbox', { name: /发消息给 Pemberlo|可补充/ })
  await field.fill('视频')
  await field.press('Enter')
  await page.getByRole('button', { name: '同意' }).click()
  await expect(page.getByText('视频做好了')).toBeVisible()
  // The reply has to be finished before its buttons are counted from the end.
  await expect(page.getByRole('button', { name: '停止' })).toBeHidden()
  // The last one belongs to the words below the video.
  await page.getByRole('button', { name: '转发', exact: true }).nth(-2).click()
  const sheet = page.getByRole('dialog', { name: '转发给' })
  await sheet.getByRole('checkbox', { name: '林夏' }).click()
  // Reads the conversation with 林夏 straight from the sandbox. The same array is looked at again
  // after both attempts.
  const { messages } = chatsOf(sandbox.world).direct(owner, sandbox.world.accounts.get('lin')!)
  const before = messages.length
  // Set this late, the wrappers note what forwarding stores and nothing from before.
  const told = placesIn(sandbox)
  const question = page.getByRole('alertdialog')
  await sheet.getByRole('button', { name: '发送(1)' }).click()
  // Declining the question must leave the sheet open with a reason and the number of messages
  // unchanged.
  await question.getByRole('button', { name: '取消' }).click()
  await expect(sheet.getByText('视频带有拍摄地点，没有转发')).toBeVisible()
  expect(messages).toHaveLength(before)
  await sheet.getByRole('button', { name: '发送(1)' }).click()
  await question.getByRole('button', { name: '转发', exact: true }).click()
  // A closed sheet tells that sending is over. The message is then read once, without polling.
  await expect(sheet).toBeHidden()
  const { name } = JSON.parse(messages.at(-1)!.body)
  // From the computer; nothing comes by way of the phone.
  expect([name, told]).toEqual(['门店走廊.mp4', [true]])
})

test('a photo that a colleague has sent to a chat is forwarded, or kept as a sticker, without the place', async ({
  signedIn: page,
  account,
  sandbox: { control, world },
}) => {
  const order = { account: account.username, title: '夜骑', members: ['lin'], text: '带灯' }
  const { conv } = control({ action: 'group', ...order }) as { conv: string }
  const owner = world.accounts.get(account.username.toLowerCase())!
  // Stored directly, so the relay holds a photo that still has its place, as if the sender had not
  // removed it.
  const { id } = relayFilesOf(world).keep('海边.jpg', sunset('jpg').buffer)
  // The body of a file message is JSON that points to the stored file by `fileId`; the size given
  // here is not the real one.
  const body = JSON.stringify({ fileId: id, name: '海边.jpg', size: 1 })
  const group = chatsOf(world).find(conv, owner)!
  chatsOf(world).post(group, { sender: 'agent:col-mia', agent: true, agentId: 'col-mia', type: 'file', body })
  const chats = new Messenger(page)
  await chats.open(/^夜骑/)
  const sheet = page.getByRole('dialog', { name: '转发给' })
  // Picks the last message by keyboard, goes through the selection of several messages and sends
  // to 林夏 in the given way. It ends with the click, so each caller checks the outcome itself.
  const forward = async (how: string) => {
    await chats.thread.last().locator('[data-bubble]').press('Enter')
    const actions = page.getByRole('dialog', { name: '消息操作' })
    await actions.getByRole('button', { name: '更多' }).click()
    await actions.getByRole('button', { name: '多选' }).click()
    await page.getByRole('button', { name: how }).click()
    await sheet.getByRole('checkbox', { name: '林夏' }).first().click()
    await sheet.getByRole('button', { name: '发送(1)' }).click()
  }
  // Forwarded as one bundle, the photo is held back: the sheet stays and mentions the place. It
  // has to be closed and the selection cancelled before the second way can start from the chat.
  await forward('合并转发')
  await expect(sheet.getByText(/拍摄地点/)).toBeVisible()
  await sheet.getByRole('button', { name: '关闭' }).click()
  await page.getByRole('button', { name: '取消' }).click()
  await forward('逐条转发')
  await expect(sheet).toBeHidden()
  const { messages } = chatsOf(world).direct(owner, world.accounts.get('lin')!)
  // Follows the `fileId` of the new message to the bytes that 林夏 would get.
  const sent = JSON.parse(messages.at(-1)!.body)
  const { bytes } = relayFilesOf(world).find(sent.fileId)!
  // The marker must still be there, or an empty or different file would pass for a photo without
  // its place.
  expect([sent.name, bytes.includes('Sunset'), tellsPlace(bytes)]).toEqual(['海边.jpg', true, false])
  await chats.thread.last().locator('[data-bubble]').press('Enter')
  await page.getByRole('dialog', { name: '消息操作' }).getByRole('button', { name: '更多' }).click()
  await page.getByRole('button', { name: '收藏为表情' }).click()
  await expect(page.getByText('已收藏为表情')).toBeVisible()
  // The sticker is a stored file of its own here, found through the first favourite of the
  // account, and is held to the same two conditions.
  const sticker = relayFilesOf(world).find(favouritesOf(owner).files[0]!)!.bytes
  expect([sticker.includes('Sunset'), tellsPlace(sticker)]).toEqual([true, false])
})

test('a claim has its photos without the place', async ({ onAnotherPhone, sandbox }) => {
  const emma = await onAnotherPhone({ username: 'emma', password: 'sandbox-emma' })
  // The wrappers belong to the sandbox and not to a page, so they also see what this other phone
  // uploads.
  const told = placesIn(sandbox)
  await new Messenger(emma).tab('我的').click()
  await emma.getByRole('button', { name: /^组织 / }).click()
  await emma.getByRole('button', { name: '发起审批' }).click()
  await emma.getByRole('button', { name: /报销/ }).click()
  await emma.getByRole('button', { name: /增加明细/ }).click()
  await emma.getByRole('button', { name: '拍照/选图' }).first().click()
  await choose(emma, emma.getByRole('button', { name: '从相册选取' }), sunset('jpg'))
  // The name on the form shows that the photo was taken up; what was stored is polled afterwards.
  await expect(emma.getByText('日落.jpg')).toBeVisible()
  await expect.poll(() => told).toEqual([false])
})

test('one’s own assistant gets a film as it is', async ({ signedIn: page, sandbox }) => {
  // The counterpart to the tests above: here `[true]` is right, and removing the place would be
  // the failure.
  const told = placesIn(sandbox)
  const chat = await new Conversation(page).open()
  await page.getByRole('button', { name: '更多', exact: true }).last().click()
  await choose(page, page.getByRole('menuitem', { name: '文件', exact: true }), sunset('mp4'))
  // The chosen film goes along with this first message.
  await chat.sayFirst('谢谢，带上这个')
  await expect.poll(() => told).toEqual([true])
})

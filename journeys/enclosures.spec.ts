/*
 * Covers what can go along with a message or come out of a chat: photos, files, speech, pasted
 * tables, a meeting recording and a saved picture. Most tests open a conversation, put something
 * into its field through add() or the page, send it and look at the resulting message. Two of them
 * cut the network between choosing and delivery, to see that a message leaves later by itself.
 * Reload tests sign in with remember, which reloadSignedIn relies on.
 */
import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { Conversation } from './Conversation.ts'
import { expect, reloadSignedIn, signIn, test } from './fixture.ts'

/**
 * The path is relative, so the tests have to be started from the folder that contains public.
 */
const photo = { name: 'icon.png', mimeType: 'image/png', buffer: readFileSync('public/icon-512.png') }

/** Chooses a file by one of the tiles behind the plus. */
async function add(page: Page, tile: string, file: typeof photo) {
  await page.getByRole('button', { name: '更多', exact: true }).last().click()
  // The wait for the file chooser begins before the tap that opens it; the other way round the
  // event could be missed.
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('menuitem', { name: tile, exact: true }).click()
  await (await chooser).setFiles([file])
}

test('a photo and a file go with a message, and are there again after a reload', async ({ app, account }) => {
  await signIn(app, account, { remember: true })
  const chat = await new Conversation(app).open()
  await add(app, '相册', photo)
  await add(app, '文件', {
    name: '清单.txt',
    mimeType: 'text/plain',
    buffer: Buffer.from('伞\n充电器'),
  })
  await chat.sayFirst('谢谢，带上这两样')
  const message = chat.message('谢谢，带上这两样')
  await expect(message.getByRole('img', { name: /icon/ })).toBeVisible()
  await expect(message.getByRole('button', { name: /清单\.txt/ })).toBeVisible()
  await expect(message).toContainText('已读')
  // No 移除 button is left, so both enclosures have gone from the message field along with the
  // message.
  await expect(app.getByRole('button', { name: '移除' })).toHaveCount(0)

  await reloadSignedIn(app)
  // A locator looks its element up anew at each use, so the one from before the reload still
  // serves here.
  await expect(message.getByRole('img', { name: /icon/ })).toBeVisible()
  await message.getByRole('button', { name: /清单\.txt/ }).click()
  await expect(chat.text('充电器')).toBeVisible()
})

test('a photo that is sent without a connection leaves by itself, once', async ({ signedIn }) => {
  const chat = await new Conversation(signedIn).open()
  // One exchange is brought to its end while online. What follows then tests just the lost
  // connection, not the first contact with the assistant.
  await chat.sayFirst('谢谢')
  await expect(chat.text('不客气。还有什么要一起看的吗？')).toBeVisible()
  await signedIn.context().setOffline(true)
  await add(signedIn, '相册', photo)
  await chat.say('谢谢，路上拍的')
  await expect(chat.text('谢谢，路上拍的')).toBeVisible()
  await signedIn.context().setOffline(false)
  const message = chat.message('谢谢，路上拍的')
  await expect(message).toContainText('已读')
  // The photo may have been tried more than once. One picture in the message and, below, one
  // message with these words show that the tries didn’t add up.
  await expect(message.getByRole('img')).toHaveCount(1)
  await expect(chat.text('谢谢，路上拍的')).toHaveCount(1)
})

test('a file for a colleague leaves with its message once there is a connection, though nobody waited for that', async ({
  signedIn,
}) => {
  // Not opened with open(), since this chat belongs to a colleague and is reached by tapping them
  // in the list.
  const chat = new Conversation(signedIn)
  // The pattern allows one word before the name, so the row is still found when its label begins
  // with something else.
  const colleague = signedIn.getByRole('button', { name: /^\S* ?小满/ }).first()
  await signedIn.getByRole('navigation').getByRole('button', { name: 'AI同事' }).click()
  await colleague.click()
  await chat.sayFirst('谢谢')
  await expect(chat.text('不客气。还有什么要一起看的吗？')).toBeVisible()
  await signedIn.context().setOffline(true)
  await add(signedIn, '文件', { name: '清单.txt', mimeType: 'text/plain', buffer: Buffer.from('伞') })
  await chat.say('继续')
  await expect(chat.text('附件还在上传')).toBeVisible()
  // The chat is left before the network returns, so the message has to go out without its screen.
  // The reply shown in the list is the proof that it did.
  await signedIn.getByRole('button', { name: '返回' }).click()
  await signedIn.context().setOffline(false)
  await expect(colleague).toContainText('好，接着刚才的做')
  await colleague.click()
  // The computer may have it from the first try already, whose answer nobody heard.
  await expect(chat.message('继续').getByRole('button', { name: /清单(-1)?\.txt/ })).toBeVisible()
  await expect(chat.field).toHaveText('')
})

test('what is said into the phone arrives as sound and words', async ({ signedIn }) => {
  const chat = await new Conversation(signedIn).open()
  await signedIn.getByRole('button', { name: '切换到语音' }).click()
  // The button has to be held, which a click can’t do. The press lands 60 pixels from its left
  // edge and 20 from its top, and lasts until mouse.up().
  const { x, y } = (await signedIn.getByRole('button', { name: '按住说话' }).boundingBox())!
  await signedIn.mouse.move(x + 60, y + 20)
  await signedIn.mouse.down()
  await expect(chat.text('正在录音')).toBeVisible()
  // Keeps recording for a while after the screen has confirmed it, so that there is some sound to
  // send.
  await signedIn.waitForTimeout(1200)
  await signedIn.mouse.up()
  await signedIn.getByRole('button', { name: '同意', exact: true }).click()
  // The words of a spoken message aren’t known to the test, so it is recognised by its button for
  // showing them.
  const message = signedIn
    .getByRole('article')
    .filter({ has: signedIn.getByRole('button', { name: '查看文字' }) })
  await expect(message.last()).toContainText('已读')
  await expect(chat.stop).toBeHidden()
})

test('a table that is pasted as text joins what was written before', async ({ signedIn }) => {
  const chat = await new Conversation(signedIn).open()
  await chat.field.fill('买这些：')
  // Builds the paste by hand, with the same table as HTML and as plain text. Offering both is what
  // gives the app something to ask about.
  await chat.field.evaluate((field) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/html', '<table><tr><td>伞<td>1<tr><td>灯<td>2</table>')
    clipboardData.setData('text/plain', '伞 1\n灯 2')
    // The event has to bubble to reach listeners further up, and be cancelable so that the app can
    // hold back the normal paste while it asks.
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  })
  await signedIn.getByRole('button', { name: '粘为纯文本' }).click()
  // The plain version is added right behind the earlier words, with its line break kept.
  await expect(chat.field).toHaveValue('买这些：伞 1\n灯 2')
})

test('a meeting that is being recorded isn’t left without a question', async ({ signedIn }) => {
  const chat = await new Conversation(signedIn).open()
  const meeting = signedIn.getByRole('group', { name: '会议录音' })
  // Tries to leave the chat by way of the assistant menu. It is used twice, because the first
  // attempt is called off at the question and the second goes through.
  const toTheList = async () => {
    await signedIn.getByRole('button', { name: /切换助理/ }).click()
    await signedIn.getByRole('button', { name: '全部助理与电脑' }).click()
  }
  await signedIn.getByRole('button', { name: '更多', exact: true }).last().click()
  await signedIn.getByRole('menuitem', { name: '会议记录' }).click()
  await expect(meeting).toContainText('录音时请保持 App 在前台')
  // Until the microphone is open there is nothing to lose.
  await expect(meeting).not.toContainText('0:00')
  await toTheList()
  const question = signedIn.getByRole('alertdialog', { name: /退出将停止录音/ })
  await question.getByRole('button', { name: '取消' }).click()
  await expect(meeting).toContainText('录音时请保持 App 在前台')
  await toTheList()
  await question.getByRole('button', { name: '退出' }).click()
  // Going back into the chat shows that the recording has really ended and isn’t merely out of
  // sight.
  await signedIn.getByRole('button', { name: '返回' }).click()
  await expect(chat.field).toBeVisible()
  await expect(meeting).toBeHidden()
})

test('an answer and its question can be kept as a picture', async ({ signedIn }) => {
  const chat = await new Conversation(signedIn).open()
  await chat.sayFirst('表格')
  await expect(chat.text(/^结论/)).toBeVisible()
  // Waits for the answer to be finished, so that the picture is made of the whole of it.
  await expect(chat.stop).toBeHidden()
  const download = signedIn.waitForEvent('download')
  await signedIn.getByRole('button', { name: '保存为图片' }).last().click()
  expect((await download).suggestedFilename()).toMatch(/^Pemberlo-问答-\d{8}-\d{6}\.png$/)
})

/*
 * Posts a text with a picture while requests to the relay are aborted, restarts the page and
 * expects the post to arrive without further action. The result is read from the sandbox's world,
 * so moments need not be opened again.
 */
import { landscape } from '../sandbox/services/moments/landscape.ts'
import { momentsOf } from '../sandbox/services/moments/Moments.ts'
import { expect, signIn, signInKept, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

test('what was posted without a network goes out after a restart, though nobody looks at moments', async ({
  app: page,
  sandbox,
  account,
}) => {
  await signIn(page, account, { remember: true })
  const chats = new Messenger(page)
  await chats.show('朋友圈')
  await page.getByRole('button', { name: '添加', exact: true }).click()
  await page.getByRole('menuitem', { name: '发朋友圈' }).click()
  await page.getByRole('textbox').first().fill('山顶的风很大')
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '添加图片或视频' }).click()
  await (await chooser).setFiles({ name: 'a.png', mimeType: 'image/png', buffer: landscape(1) })
  const relay = /\/app\/im\/(upload|moments)/
  await page.route(relay, (route) => route.abort())
  await page.getByRole('button', { name: '发表' }).click()
  await expect(page.getByText('山顶的风很大')).toBeVisible()
  await expect(page.getByText(/^发送失败/)).toBeVisible()
  await chats.tab('我的').click()
  await signInKept(page)
  const start = page.url()
  // The old page is left before the block is lifted; otherwise it could send the post itself and
  // the restart would prove nothing.
  await page.goto('about:blank')
  await page.unroute(relay)
  await page.goto(start)

  // The whole list is compared, so a post sent twice fails as well.
  const posts = () =>
    momentsOf(sandbox.world)
      .posts.filter(({ author }) => author === account.username.toLowerCase())
      .map(({ images, text }) => [text, images.length])
  await expect.poll(posts).toEqual([['山顶的风很大', 1]])
})

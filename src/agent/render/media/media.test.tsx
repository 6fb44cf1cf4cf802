/*
 * Renders transcript messages and media cards in a browser page and checks what can then be seen
 * there, or what reached the host's callbacks. Each test hands in its own callbacks through
 * context providers, finds things by role and visible name, and waits for the page or a spy to
 * reach the expected state. The names are Chinese because the locale is set once for the whole
 * file. A test that changes the locale or a page style puts it back when it finishes, since both
 * outlive the rendered component.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { saveToDevice } from '#files/phone/saveToDevice.ts'
import { setLocale } from '#i18n/locale.ts'
import { HostDocumentContext, type HostDocuments } from '#markdown/HostDocumentContext.ts'
import { colorAt, testPicture } from '#people/faces/testFaces.ts'
import { heldReply } from '#relay/testRelay.ts'
import { blobToBase64 } from '#shared/text/base64.ts'
import { readMessage } from '#shared/transcript/readMessage.ts'
import {
  HostAudioSourceContext,
  type HostFileSource,
  HostMediaReaderContext,
  HostVideoSourceContext,
  ReplyActionsContext,
} from '../contexts.ts'
import { renderQaCardPng } from '../picture/renderQaCardPng.tsx'
import { TooLongAnswer } from '../picture/TooLongAnswer.ts'
import { TranscriptMessage } from '../TranscriptMessage.tsx'
import { GeneratedVideoCard } from './GeneratedVideoCard.tsx'
import { ToolAudioCard } from './ToolAudioCard.tsx'

// With spy the real function stays in place and its calls are recorded, so one test can replace a
// single call and leave the rest as they are.
vi.mock('#files/phone/saveToDevice.ts', { spy: true })

setLocale('zh')

const dot = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
const picture = (fields: object) => ({ type: 'image', mediaType: 'image/png', dataBase64: '', ...fields })
/**
 * The content goes through readMessage, so the tests draw what the reader makes of raw parts, not
 * a message built by hand.
 */
const message = (role: string, ...content: object[]) => readMessage({ id: 'm', role, content })
const text = (words: string) => ({ type: 'text', text: words })

test('pictures are read from the computer when they are seen; one that can’t be read keeps its place', async () => {
  // Answers for one path only; undefined is how a reader says that it has no picture for the
  // other.
  const read = vi.fn(async (path: string) =>
    path === '/a.png' ? { mediaType: 'image/png', dataBase64: dot } : undefined,
  )
  const reply = message('assistant', text('两张\nMEDIA: /a.png\nMEDIA: /gone.png'))
  await render(
    <HostMediaReaderContext value={read}>
      <TranscriptMessage message={reply} />
    </HostMediaReaderContext>,
  )
  await expect.element(page.getByRole('img', { name: 'a.png' })).toBeVisible()
  // Waits because a picture is asked for when it is seen, which may be later than the first one's
  // appearance. Comparing the whole list also shows that neither path was read twice.
  await vi.waitFor(() => expect(read.mock.calls.map(([path]) => path)).toEqual(['/a.png', '/gone.png']))
  await expect.element(page.getByText('gone.png')).toBeVisible()
})

test('several pictures are a pile that opens where it is tapped', async () => {
  const own = message('user', picture({ dataBase64: dot }), picture({ dataBase64: dot }), text('看'))
  await render(<TranscriptMessage message={own} />)
  await page.getByRole('group', { name: '2 张图片' }).getByRole('button').first().click()
  await expect.element(page.getByRole('dialog')).toBeVisible()
})

test('a file on the computer is opened there, or saved when the app can’t show it', async () => {
  // Holds just the members this test needs, hence the cast through unknown where it is provided.
  const files = {
    stat: async () => ({ size: 2000 }),
    openDocument: vi.fn(),
    save: vi.fn(async () => {}),
    share: vi.fn(async () => {}),
    keyOf: (path: string) => path,
    where: 'Studio',
  }
  const reply = message('assistant', text('MEDIA: /Documents/计划.md\nMEDIA: /Documents/包.rar'))
  await render(
    <HostDocumentContext value={files as unknown as HostDocuments}>
      <TranscriptMessage message={reply} />
    </HostDocumentContext>,
  )
  await page.getByRole('button', { name: /计划\.md/ }).click()
  await vi.waitFor(() => expect(files.openDocument).toHaveBeenCalledOnce())
  // Matches on the path alone, so the card may pass further fields along with it.
  expect(files.openDocument.mock.lastCall![0]).toMatchObject({ path: '/Documents/计划.md' })
  await page.getByRole('button', { name: /包\.rar/ }).click()
  await vi.waitFor(() => expect(files.save).toHaveBeenCalledOnce())
})

test('a video whose transfer failed says why, and can be fetched again', async () => {
  const file = { file: new Blob(), url: 'data:video/mp4,', mediaType: 'video/mp4', release: vi.fn() }
  // The rejection is used up by the first call; the second falls back to the function that returns
  // the file. So the first click fails and the second succeeds.
  const bring = vi.fn(async () => file as never).mockRejectedValueOnce(new Error('连接已断开'))
  const { container } = await render(
    <HostVideoSourceContext value={bring}>
      <GeneratedVideoCard path="/out/film.mp4" />
    </HostVideoSourceContext>,
  )
  const fetch = page.getByRole('button', { name: '下载到手机并播放' })
  await fetch.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('连接已断开')
  await fetch.click()
  // The video is looked up in the container by selector, which doesn't wait by itself, so the
  // lookup is polled until the source is set.
  await expect.poll(() => container.querySelector('video')?.src).toBe(file.url)
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('a sound isn’t fetched any further once its card has gone', async () => {
  // A promise that never settles keeps the transfer under way until the card is taken off the
  // page.
  const bring = vi.fn<HostFileSource>(() => new Promise(() => {}))
  const { unmount } = await render(
    <HostAudioSourceContext value={bring}>
      <ToolAudioCard path="/a.wav" />
    </HostAudioSourceContext>,
  )
  await page.getByRole('button', { name: '播放', exact: true }).click()
  // The third argument is the abort signal. It is checked before unmounting as well, or a signal
  // that had been aborted from the start would pass too.
  const [, , signal] = bring.mock.lastCall!
  expect(signal?.aborted).toBe(false)
  await unmount()
  expect(signal?.aborted).toBe(true)
})

test('what the computer says of a sound is translated', async () => {
  setLocale('en')
  onTestFinished(() => setLocale('zh'))
  await render(
    <HostAudioSourceContext value={() => Promise.reject(new Error('连接已断开'))}>
      <ToolAudioCard path="/a.wav" />
    </HostAudioSourceContext>,
  )
  await page.getByRole('button', { name: 'Play', exact: true }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Connection lost')
})

test('a sound stays within its card at the largest type', async () => {
  // The scale is set on the root element, outside what render cleans up, so it has to be removed
  // by hand.
  document.documentElement.style.setProperty('--im-font-scale', '2.4')
  onTestFinished(() => void document.documentElement.style.removeProperty('--im-font-scale'))
  await render(
    <HostAudioSourceContext value={() => Promise.reject(new Error('away'))}>
      <div className="chat-scale" style={{ width: 330 }}>
        <ToolAudioCard path="/录音/周五下午的例会.wav" />
      </div>
    </HostAudioSourceContext>,
  )
  // The slider is the handle for finding the card: the nearest section around it. Content wider
  // than that section would make its scrollWidth exceed its clientWidth.
  const card = page.getByRole('slider').element().closest('section')!
  expect(card.scrollWidth).toBeLessThanOrEqual(card.clientWidth)
})

test('the last part of a reply offers what can be done with all of it', async () => {
  const keepPicture = vi.fn()
  const report = vi.fn()
  // A picture between two texts makes the reply come in three pieces, so it can be told which of
  // them carries the actions.
  const reply = message('assistant', text('一'), picture({ dataBase64: dot }), text('二'))
  await render(
    <ReplyActionsContext value={{ keepPicture, report }}>
      <TranscriptMessage message={reply} />
    </ReplyActionsContext>,
  )
  // The click needs exactly one match, so it also proves that saving is offered once. Reporting is
  // offered by several pieces, which is why the last button is picked below.
  await page.getByRole('button', { name: '保存为图片' }).click()
  expect(keepPicture).toHaveBeenCalledExactlyOnceWith(reply)
  await page.getByRole('button', { name: '举报' }).last().click()
  expect(report).toHaveBeenCalledExactlyOnceWith(reply)
})

test('an answer becomes a picture that shows all of it, and leaves nothing on the page', async () => {
  const before = document.body.childElementCount
  const image = { mediaType: 'image/png', dataBase64: dot }
  // Decodes the PNG into a bitmap so that its real width and height can be measured. The question
  // carries a control character, which the drawing has to survive.
  const draw = async (text: string) =>
    createImageBitmap(
      await renderQaCardPng({ question: '问\u0001', answerMarkdown: text, images: [image], time: '' }),
    )
  const short = await draw('答 $a^2$\n\n```ts\nconst a = 1\n```')
  // 450 short paragraphs come out just under the tallest picture allowed: above 16,000 pixels but
  // not above 16,384. The 2,000 paragraphs further down go past it and are refused.
  const long = await draw('一行\n\n'.repeat(450))
  expect(short.width).toBe(1520)
  expect(long.height).toBeGreaterThan(16_000)
  expect(long.height).toBeLessThanOrEqual(16_384)
  // Nobody could read one of these.
  await expect(draw('一行\n\n'.repeat(2000))).rejects.toThrow(TooLongAnswer)
  // Counted after the refused answer too, so a drawing that throws must also have removed whatever
  // it put on the page.
  expect(document.body.childElementCount).toBe(before)
})

test('the pictures of an answer are in that picture', async () => {
  const image = {
    mediaType: 'image/png',
    dataBase64: await blobToBase64(await testPicture('red', 500, 1500)),
  }
  // The picture is plain red, so a red point in the result shows that it was drawn and not just
  // given room.
  const png = await renderQaCardPng({ answerMarkdown: '', images: [image], time: '' })
  expect(await colorAt(png)).toBe('red')
})

test('a video that is being saved stays on the phone until it has been, though its card has gone', async () => {
  // The reply stays pending until give is called, which leaves time to remove the card in the
  // middle of saving.
  const { give, reply } = heldReply<never>()
  vi.mocked(saveToDevice).mockReturnValueOnce(reply)
  const film = { file: new Blob(), url: 'data:video/mp4,', mediaType: 'video/mp4', release: vi.fn() }
  const card = (
    <HostVideoSourceContext value={async () => film as never}>
      <GeneratedVideoCard path="/out/film.mp4" />
    </HostVideoSourceContext>
  )
  const { unmount } = await render(card)
  await page.getByRole('button', { name: '下载到手机并播放' }).click()
  await page.getByRole('button', { name: '保存视频' }).click()
  await unmount()
  // Releasing the file at unmount would take it away from the save that is still running.
  expect(film.release).not.toHaveBeenCalled()
  give(Promise.reject(new Error('空间不足')) as never)
  // The card is gone by now, so the failure has to be shown outside it, together with the file's
  // name.
  await expect.element(page.getByRole('status')).toHaveTextContent('保存失败：空间不足film.mp4')
  // Released once and not twice, although both the unmount and the end of the save could have done
  // it.
  expect(film.release).toHaveBeenCalledOnce()
})

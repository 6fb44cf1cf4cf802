import { expect, test } from 'vitest'
import { ConversationNotices } from '#agent/chat/ConversationNotices.ts'
import type { ImagePayload } from '#media/capture/imagePayload.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { ComposerDraft } from '../ComposerDraft.ts'
import { DraftPictures } from './DraftPictures.ts'
import { imageDraftOriginals } from './ImageDraftStore.ts'

function composer(capabilities?: ConstructorParameters<typeof DraftPictures>[0]['capabilities']) {
  const draft = new ComposerDraft(memoryKeyValue(), 'draft', 'lin')
  const notices = new ConversationNotices(new ManualClock())
  const encode = async (file: Blob): Promise<ImagePayload | undefined> => {
    const dataBase64 = await file.text()
    return dataBase64 === 'broken' ? undefined : { mediaType: 'image/png', dataBase64 }
  }
  const state = { isWanted: true }
  const pictures = new DraftPictures({
    draft,
    notices,
    encode,
    auth: () => null,
    isWanted: () => state.isWanted,
    capabilities,
  })
  const names = () => draft.snapshot().attachments.map(({ image }) => image.dataBase64)
  return { draft, notices, pictures, names, state }
}

const files = (...contents: string[]) => contents.map((content) => new Blob([content]))

test('pictures come in their order; one that can’t be read is left out and told of', async () => {
  const { draft, notices, pictures, names } = composer()
  const [a, broken, b] = files('a', 'broken', 'b')
  const adding = pictures.add([a!, broken!, b!])
  expect(notices.snapshot().screen).toBe('正在处理 3 张图片…')
  await adding
  expect(names()).toEqual(['a', 'b'])
  expect(notices.snapshot().screen).toBe('图片无法解码或压缩到 2MiB，请换一张图片')
  expect(imageDraftOriginals.get(draft.snapshot().attachments[1]!.image)).toBe(b)
})

test('a picture that is ready only after somebody else has signed in is dropped', async () => {
  const { pictures, names, state } = composer()
  const adding = pictures.add(files('a'))
  state.isWanted = false
  await adding
  expect(names()).toEqual([])
})

test('a message takes five', async () => {
  const { notices, pictures, names } = composer()
  await pictures.add(files('1', '2', '3', '4', '5', '6'))
  expect(names()).toHaveLength(5)
  expect(notices.snapshot().screen).toBe('一条消息最多 5 张图片,请分批发送')
  const refusal = await pictures.addDraftImage({ mediaType: 'image/png', dataBase64: 'a' })
  expect(refusal).toBe(notices.snapshot().screen)
})

test('none is refused before the computer has told how many it takes', async () => {
  const capabilities = {
    takesOriginals: undefined as boolean | undefined,
    imageLimit: () => 40,
    async checkImageSupport() {
      await Promise.resolve()
      capabilities.takesOriginals = true
      return true
    },
  }
  const { notices, pictures, names } = composer(capabilities)
  pictures.expect = () => {}
  await pictures.add(files('1', '2', '3', '4', '5', '6'))
  expect(names()).toHaveLength(6)
  expect(notices.snapshot().screen).toBeUndefined()
})

test.each([
  ['a', true],
  ['broken', false],
])('a message waits for its pictures: "%s"', async (content, isSent) => {
  const { draft, pictures } = composer()
  const adding = pictures.add(files(content))
  expect(draft.isPreparing).toBe(true)
  expect(await draft.picturesArrive()).toBe(isSent)
  await adding
  expect(draft.isPreparing).toBe(false)
})

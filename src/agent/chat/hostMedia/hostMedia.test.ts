/*
 * Tests the picture reader and the file actions against a computer whose answers are set by the
 * test. One test changes the bytes behind a path and expects a new message that names it to bring
 * the new picture; the other lets a file lookup fail and follows where the error is told.
 */
import { expect, test, vi } from 'vitest'
import { showSaveToast } from '#files/phone/saveToast.ts'
import { endGeneration } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { said, TestPhone } from '../testComputer.ts'
import { hostFiles } from './hostFiles.ts'
import { hostMedia } from './hostMedia.ts'

vi.mock('#files/phone/saveToast.ts', () => ({ showSaveToast: vi.fn() }))

test('a chart that is drawn anew under its old name is shown as it is now', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  let chart = 'AAAA'
  computer.answers['media.read'] = () => ({ mediaType: 'image/png', dataBase64: chart })
  computer.write(said('a1', 'MEDIA:/tmp/chart.png', 'assistant'))
  const chat = await phone.open()
  const { read } = hostMedia(computer.ctl as unknown as MultiNodeController, chat)
  const seen = async () => (await read('/tmp/chart.png'))?.dataBase64
  expect(await seen()).toBe('AAAA')

  chart = 'BBBB'
  computer.write(said('a2', 'Now in blue:\n\nMEDIA:/tmp/chart.png', 'assistant'))
  computer.notify('sessions')
  await clock.advance(1000)
  expect(await seen()).toBe('BBBB')
  expect(await seen()).toBe('BBBB')
  // Three looks cost two reads: the last one finds the same message a2 naming the file, so the
  // picture already loaded serves.
  expect(computer.asked('media.read')).toHaveLength(2)
})

test('why a file wasn’t saved is told above the composer, as a toast to whoever has gone elsewhere, and to nobody after they signed out', async () => {
  const phone = new TestPhone()
  const { computer } = phone
  computer.answers['fs.stat'] = () => {
    throw new Error('磁盘读取失败')
  }
  const chat = await phone.open()
  const files = hostFiles(computer.ctl as unknown as MultiNodeController, chat, 'Studio')
  await files.save('/tmp/周报.zip')
  expect(chat.notices.snapshot().screen).toBe('下载失败：磁盘读取失败')
  expect(showSaveToast).not.toHaveBeenCalled()
  const saving = files.save('/tmp/周报.zip')
  // Closes the conversation while the save is under way. The place for the error is chosen when it
  // fails, so this one becomes a toast.
  chat.close()
  await saving
  expect(showSaveToast).toHaveBeenCalledExactlyOnceWith('下载失败：磁盘读取失败', '周报.zip')
  vi.mocked(showSaveToast).mockClear()
  const outlived = files.save('/tmp/周报.zip')
  endGeneration()
  await outlived
  expect(showSaveToast).not.toHaveBeenCalled()
})

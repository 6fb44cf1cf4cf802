/*
 * Runs photo capture and the media picker in a real browser, outside any phone app. Each test
 * starts a request without awaiting it, acts as the user on the dialog or the hidden file input,
 * and only then awaits the result. The locale is set before each test because buttons are found by
 * their Chinese labels, and spies are undone afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { setLocale } from '#i18n/locale.ts'
import { openMediaPicker } from '../picker/openMediaPicker.ts'
import { pickerPreset } from '../picker/options/pickerOptions.ts'
import { captureImage } from './captureImage.ts'

beforeEach(() => setLocale('zh'))
afterEach(() => vi.restoreAllMocks())

const button = (name: string) => page.getByRole('button', { name })
const chooser = () => document.querySelector<HTMLInputElement>('input[type=file]')

test('a computer’s camera takes a photo and goes off', async () => {
  const opened = vi.spyOn(navigator.mediaDevices, 'getUserMedia')
  const taken = captureImage('camera')
  await expect.element(page.getByRole('dialog')).toBeVisible()
  // The shutter does nothing while the video has no width, so an earlier click would be lost.
  await expect.poll(() => document.querySelector('video')?.videoWidth).toBeGreaterThan(0)
  await button('拍照').click()
  expect((await taken)?.mediaType).toBe('image/jpeg')
  const left = captureImage('camera')
  await button('关闭').click()
  expect(await left).toBeUndefined()
  // The spy still calls the real method, so its recorded results are promises of streams.
  const streams: MediaStream[] = await Promise.all(opened.mock.results.map(({ value }) => value))
  // One track for each of the two openings: the photo ended the first, leaving ended the second.
  expect(streams.flatMap((stream) => stream.getTracks()).map(({ readyState }) => readyState)).toEqual([
    'ended',
    'ended',
  ])
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

test('a browser’s own chooser stands in for the picker', async () => {
  const open = () => openMediaPicker({ ...pickerPreset('moments'), original: 'toggle-off' })
  const picked = open()
  expect([chooser()?.accept, chooser()?.multiple]).toEqual(['image/*,video/*', true])
  // A FileList can't be constructed directly; a DataTransfer yields one that the input accepts.
  const choice = new DataTransfer()
  for (const name of ['b.jpg', 'a.mp4']) choice.items.add(new File(['x'], name))
  chooser()!.files = choice.files
  chooser()!.dispatchEvent(new Event('change'))
  const { items, original, cancelled } = await picked
  expect([items.map(({ name, kind }) => [name, kind]), original, cancelled]).toEqual([
    [
      ['b.jpg', 'image'],
      ['a.mp4', 'video'],
    ],
    false,
    false,
  ])
  const left = open()
  chooser()!.dispatchEvent(new Event('cancel'))
  expect(await left).toMatchObject({ items: [], cancelled: true })
  // The input must not stay behind in the page once its user has left the chooser.
  expect(chooser()).toBeNull()
})

test('a browser makes no smaller videos, and says so', async () => {
  const picked = openMediaPicker({ ...pickerPreset('aiVideo'), videoQuality: 'standard' })
  await expect.element(page.getByText('此浏览器不支持标准视频编码，请选择原始文件')).toBeVisible()
  await button('确定').click()
  expect(await picked).toMatchObject({ items: [], videoQuality: 'standard', cancelled: true })
})

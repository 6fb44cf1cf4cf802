/*
 * Runs the making and showing of icons in a real browser, since both need its canvas and its image
 * decoders. Test pictures are drawn on a canvas and encoded there, then passed through
 * processMailIconImage. One result is rendered and read back pixel by pixel; the others must fail
 * with their own message.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { MailAccountIconView } from './MailAccountIconView.tsx'
import { type PickedPicture, processMailIconImage } from './processMailIconImage.ts'

/** A picture with a red square in its middle and blue at both sides. */
async function photo(width: number, height: number, type = 'image/png') {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const pen = canvas.getContext('2d')!
  pen.fillStyle = 'blue'
  pen.fillRect(0, 0, width, height)
  pen.fillStyle = 'red'
  const side = Math.min(width, height)
  // At 1200 × 900 the red square is 900 wide and starts at x = 150, which leaves a blue strip of
  // 150 on either side.
  pen.fillRect((width - side) / 2, (height - side) / 2, side, side)
  return new Promise<Blob>((resolve) => canvas.toBlob((blob) => resolve(blob!), type))
}

test('the square in the middle of a photo becomes the icon', async () => {
  const icon = await processMailIconImage(await photo(1200, 900, 'image/jpeg'))
  const screen = await render(<MailAccountIconView icon={icon} size={40} />)
  const picture = screen.getByRole('img', { name: '自定义邮箱图标' })
  // It stays out of sight until it has arrived.
  await expect.element(picture).toBeVisible()
  const shown = picture.element() as HTMLImageElement
  // The natural size is that of the stored picture, whatever size the view is asked to show, here
  // 40.
  expect([shown.naturalWidth, shown.naturalHeight]).toEqual([96, 96])
  const canvas = Object.assign(document.createElement('canvas'), { width: 96, height: 96 })
  const pen = canvas.getContext('2d')!
  pen.drawImage(shown, 0, 0)
  // This pixel lies near the left edge, halfway down. Had the whole width been squeezed in, it
  // would come from about x = 25 of the photo and be blue. The limits are loose because JPEG
  // doesn't keep colours exactly.
  const [red = 0, , blue = 0] = pen.getImageData(2, 48, 1, 1).data
  expect(red).toBeGreaterThan(200)
  expect(blue).toBeLessThan(60)
})

const broken = (type: string, size = 4, bytes = new ArrayBuffer(size)): PickedPicture => ({
  type,
  size,
  arrayBuffer: async () => bytes,
})

// Pictures come from functions, so they are made when their case runs. The first 20 bytes of a PNG
// still hold its signature, so that case gets as far as decoding. 8193 × 10 has few pixels but is
// one over the longest side.
test.each<[string, () => PickedPicture | Promise<PickedPicture>]>([
  ['仅支持 JPEG、PNG 或 WebP 图片，不支持 SVG、GIF 等格式', () => broken('image/gif')],
  ['图片为空或已损坏，请重新选择', () => broken('image/png', 0)],
  ['图片不能超过 2 MiB，请压缩后再试', () => broken('image/png', 2_097_153)],
  ['图片内容损坏或格式不支持，请选择有效的 JPEG、PNG 或 WebP 图片', () => broken('image/png')],
  [
    '图片扩展格式与实际内容不一致，请重新导出后再试',
    async () => new File([await photo(9, 9)], '', { type: 'image/jpeg' }),
  ],
  [
    '图片无法解码，可能已损坏，请换一张图片',
    async () => new File([(await photo(9, 9)).slice(0, 20)], '', { type: 'image/png' }),
  ],
  ['图片像素尺寸过大，请缩小后再试', () => photo(8193, 10)],
])('a picture that is no icon is refused: %s', async (reason, picture) =>
  expect(processMailIconImage(await picture())).rejects.toThrow(reason),
)

// The custom icon doesn't parse, so qq.com decides the mark, and the size 0 gives way to 32.
test('an icon that is none leaves the mark of the provider, at the usual size', async () => {
  const icon = { kind: 'custom', dataUrl: 'data:image/png;base64,AAAA' } as const
  const screen = await render(<MailAccountIconView icon={icon} email="ann@qq.com" size={0} />)
  const mark = screen.getByRole('img', { name: 'QQ 邮箱' }).element()
  expect(mark.getBoundingClientRect().width).toBe(32)
})

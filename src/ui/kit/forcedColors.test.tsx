/*
 * Checks that controls can still be seen, and their states told apart, when the browser forces
 * high-contrast colours. The mode is switched on through the DevTools protocol before the first
 * test and reset after the last. Each test paints a part alone, takes a screenshot and either
 * counts its colours or compares it with the other state.
 */
import type { ReactElement } from 'react'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { cdp, page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { BadgeDot } from './Badge.tsx'
import { Button } from './Button.tsx'
import { Checkbox } from './Checkbox.tsx'
import { Chip } from './Chip.tsx'
import { Status } from './Dot.tsx'
import { Row } from './Row.tsx'
import { Segments } from './Segments.tsx'
import { Slider } from './Slider.tsx'
import { Switch } from './Switch.tsx'
import { TextArea, TextField } from './TextField.tsx'

interface Tools {
  send(method: 'Emulation.setEmulatedMedia', media: { features: object[] }): Promise<void>
}

const setForcedColors = (value: string) =>
  (cdp() as unknown as Tools).send('Emulation.setEmulatedMedia', {
    features: [{ name: 'forced-colors', value }],
  })

beforeAll(() => setForcedColors('active'))
afterAll(() => setForcedColors(''))

const nothing = () => {}

/** The part as it is painted, with some room around it. */
async function pictureOf(part: ReactElement) {
  // The padding leaves ground around the part, so an outline outside its box is in the picture
  // too, and there is a second colour to compare with.
  const screen = await render(<div style={{ padding: 8 }}>{part}</div>)
  const picture = await page.screenshot({ element: screen.container, save: false })
  // Gone before the next part is drawn, so that two pictures compared in one test start from the
  // same page.
  await screen.unmount()
  return picture
}

/**
 * Decodes the PNG onto a canvas and reads the four bytes of each pixel as one 32-bit number. The
 * size of the set is then the number of different colours: a plain area gives 1, a black frame on
 * white at least 2.
 */
async function countColours(picture: string) {
  const image = new Image()
  image.src = `data:image/png;base64,${picture}`
  await image.decode()
  const canvas = new OffscreenCanvas(image.width, image.height).getContext('2d')!
  canvas.drawImage(image, 0, 0)
  return new Set(new Uint32Array(canvas.getImageData(0, 0, image.width, image.height).data.buffer)).size
}

// Without words or icons, so that nothing but the control itself is seen.
test.each([
  ['a text field', () => <TextField label="" value="" onChange={nothing} />],
  ['a text area', () => <TextArea label="" value="" onChange={nothing} />],
  ['a box without a tick', () => <Checkbox label="同意" checked={false} onChange={nothing} />],
  ['a switch', () => <Switch label="提醒" checked={false} onChange={nothing} />],
  ['a slider', () => <Slider label="大小" value={0} min={0} max={9} onChange={nothing} />],
  ['a button', () => <Button>{''}</Button>],
  ['a chip', () => <Chip>{''}</Chip>],
  ['a dot for news', () => <BadgeDot label="新消息" />],
])('high-contrast colours show %s', async (_, part) => {
  // One colour would mean that the control can't be told from its ground.
  expect(await countColours(await pictureOf(part()))).toBeGreaterThan(1)
})

const choice = { label: '重复', onChange: nothing }

test.each([
  ['a switch', (on: boolean) => <Switch label="提醒" checked={on} onChange={nothing} />],
  [
    'a choice of few',
    (on: boolean) => (
      <Segments
        {...choice}
        value={on ? 'a' : ''}
        options={[
          { value: 'a', label: '' },
          { value: '', label: '' },
        ]}
      />
    ),
  ],
  ['the open row', (on: boolean) => <Row title="" current={on} onClick={nothing} />],
  ['who is online', (on: boolean) => <Status on={on}>{''}</Status>],
])('and tell %s from the others', async (_, part) => {
  // Compares the encoded images as strings, so a single different pixel is enough. In the choice
  // of few, one segment is checked in both pictures and only its place changes.
  expect(await pictureOf(part(true))).not.toBe(await pictureOf(part(false)))
})

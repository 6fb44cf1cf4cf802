/*
 * Renders each animal to three WebP pictures: a sheet at two sizes and a single preview. The
 * drawings are SVG strings, which Node cannot turn into pixels by itself, so one Chromium page is
 * opened first and serves every call of `write` until the browser is closed at the end. In a sheet
 * the row is the animation and the column is the frame.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { chromiumPath } from './chromium.ts'
import { animals } from './pets/animals.ts'
import { type Animal, cell, drawPet } from './pets/drawing.ts'
import { animations, type Pose } from './pets/poses.ts'

/**
 * Draws the pets that come with the app: for each a sheet of all frames in two sizes, and one picture for lists.
 * `npm run pets` after a change in `scripts/pets/`.
 */

const columns = 8
const rows = 11
const folder = join(import.meta.dirname, '../src/pet/art')

const svg = (width: number, height: number, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">${content}</svg>`

/**
 * A nested svg clips at its own edges, so a wing or tail that reaches too far is cut off instead
 * of showing in the neighbouring frame.
 */
const frame = (animal: Animal, pose: Pose, column: number, row: number) =>
  `<svg x="${column * cell.width}" y="${row * cell.height}" width="${cell.width}" height="${cell.height}">${drawPet(animal, pose)}</svg>`

const sheet = (animal: Animal) =>
  svg(
    columns * cell.width,
    rows * cell.height,
    animations
      .flatMap((poses, row) => poses.map((pose, column) => frame(animal, pose, column, row)))
      .join(''),
  )

await mkdir(folder, { recursive: true })
const browser = await chromium.launch({ executablePath: chromiumPath() })
const page = await browser.newPage()

async function write(name: string, drawing: string, width: number, height: number) {
  // Base64 keeps the "#" of the colours from ending the URL early.
  const url = `data:image/svg+xml;base64,${Buffer.from(drawing).toString('base64')}`
  const webp = await page.evaluate(
    async ([url, width, height]) => {
      const image = new Image(width, height)
      image.src = url
      await image.decode()
      const canvas = document.createElement('canvas')
      canvas.width = width
      canvas.height = height
      canvas.getContext('2d')!.drawImage(image, 0, 0, width, height)
      return canvas.toDataURL('image/webp', 0.82).split(',')[1]!
    },
    [url, width, height] as const,
  )
  await writeFile(join(folder, `${name}.webp`), Buffer.from(webp, 'base64'))
}

for (const animal of animals) {
  // A cell is 192 by 208, which is 12 to 13: width 120 gives 130 high cells and a sheet of 960 by
  // 1430.
  for (const width of [120, 168])
    await write(`${animal.key}-${width}`, sheet(animal), width * columns, (width * rows * 13) / 12)
  const preview = svg(cell.width, cell.height, drawPet(animal, animations[0]![0]!))
  await write(`${animal.key}-preview`, preview, 168, 182)
}
await browser.close()

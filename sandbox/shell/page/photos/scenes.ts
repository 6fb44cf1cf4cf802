/**
 * Draws small scenes from a seed. The seed picks the scene and starts a generator of numbers, from
 * which the scene draws its colours and positions. The same seed therefore gives the same scene at
 * any size, which keeps a thumbnail and its original alike. This holds only as long as a scene
 * calls `chance` in a fixed order: one call more or less shifts everything drawn after it.
 */
type Pen = OffscreenCanvasRenderingContext2D

/** Paints one of some scenes in 100 by 100 units; the number varies its colours and what stands where. */
export function paintScene(pen: Pen, seed: number) {
  const chance = randomFrom(seed)
  // The remainder picks from six scenes: seed 7 gives the sea, and seed 12 the hills. Adding a
  // scene or changing their order gives existing seeds other pictures.
  scenes[seed % scenes.length]!(pen, chance)
}

type Scene = (pen: Pen, chance: () => number) => void

const scenes: readonly Scene[] = [hills, sea, night, plate, page, flowers]

function randomFrom(seed: number) {
  // Zero would stay zero through all the shifts and exclusive ors below, so seed 0 starts from 1.
  let state = (seed * 2654435761) >>> 0 || 1
  return () => {
    state ^= state << 13
    state ^= state >>> 17
    state ^= state << 5
    // The bit operations leave a signed number. Making it unsigned first keeps the result at 0 or
    // above and below 1.
    return (state >>> 0) / 2 ** 32
  }
}

const box = (pen: Pen, color: string, x: number, y: number, width: number, height: number) => {
  pen.fillStyle = color
  pen.fillRect(x, y, width, height)
}

const disc = (pen: Pen, color: string, x: number, y: number, radius: number) => {
  pen.fillStyle = color
  pen.beginPath()
  // An angle of 7 is more than a full turn of about 6.28, so the circle closes.
  pen.arc(x, y, radius, 0, 7)
  pen.fill()
}

function sky(pen: Pen, top: string, bottom: string) {
  const light = pen.createLinearGradient(0, 0, 0, 100)
  light.addColorStop(0, top)
  light.addColorStop(1, bottom)
  pen.fillStyle = light
  pen.fillRect(0, 0, 100, 100)
}

function hills(pen: Pen, chance: () => number) {
  const hue = 90 + chance() * 130
  sky(pen, `hsl(${200 + chance() * 40} 55% 72%)`, '#fbe6c4')
  disc(pen, '#fff6df', 20 + chance() * 60, 26, 8)
  for (let row = 0; row < 4; row++) {
    const [phase, height] = [chance() * 6, 52 + row * 12]
    // Each row is darker and lies 12 units lower than the one before, from 60% down to 24%. They
    // must be painted from back to front, as each is filled down to the bottom edge.
    pen.fillStyle = `hsl(${hue} 24% ${60 - row * 12}%)`
    pen.beginPath()
    pen.moveTo(0, 100)
    for (let x = 0; x <= 100; x += 4) pen.lineTo(x, height - Math.sin(x / 13 + phase) * 7)
    pen.lineTo(100, 100)
    pen.fill()
  }
}

function sea(pen: Pen, chance: () => number) {
  sky(pen, `hsl(${10 + chance() * 30} 72% 72%)`, '#f7d9a6')
  const sun = 25 + chance() * 50
  disc(pen, '#fff1cf', sun, 50, 10)
  // Painted after the sun, so that the water hides the sun's part below 52 units.
  box(pen, `hsl(${195 + chance() * 20} 36% 38%)`, 0, 52, 100, 48)
  for (let wave = 0; wave < 9; wave++)
    box(pen, '#fbe0ae', sun - 4 - chance() * 12, 55 + wave * 5, 10 + chance() * 14, 1)
}

function night(pen: Pen, chance: () => number) {
  sky(pen, '#141d33', '#31446f')
  for (let house = 0; house < 6; house++) {
    const top = 20 + chance() * 45
    // Six houses of 15 units with gaps of 2 fill the width exactly: the last begins at 85 and ends
    // at 100.
    box(pen, `hsl(222 38% ${20 + chance() * 12}%)`, house * 17, top, 15, 100 - top)
    for (let light = 0; light < 9; light++)
      box(
        pen,
        chance() > 0.5 ? '#f3c96f' : '#6f84b4',
        house * 17 + 2 + (light % 3) * 4,
        top + 4 + chance() * 30,
        2.4,
        3,
      )
  }
}

function plate(pen: Pen, chance: () => number) {
  box(pen, `hsl(${chance() * 360} 14% 30%)`, 0, 0, 100, 100)
  disc(pen, '#f3ede2', 50, 52, 40)
  disc(pen, `hsl(${15 + chance() * 30} 58% 48%)`, 50, 52, 31)
  for (let piece = 0; piece < 14; piece++)
    disc(
      pen,
      `hsl(${chance() * 130} 48% ${44 + chance() * 30}%)`,
      30 + chance() * 40,
      32 + chance() * 40,
      2 + chance() * 5,
    )
}

function page(pen: Pen, chance: () => number) {
  box(pen, `hsl(${200 + chance() * 40} 12% 62%)`, 0, 0, 100, 100)
  box(pen, '#fffdf8', 16, 8, 68, 84)
  box(pen, '#2b3a49', 22, 15, 26, 4)
  // The lines start at 26 and end near 88, and reach at most to 78 across, so they stay on the
  // sheet, which ends at 92 and 84.
  for (let line = 0; line < 13; line++) box(pen, '#8d959c', 22, 26 + line * 5, 30 + chance() * 26, 1.6)
  disc(pen, '#d0433c', 70, 20, 4)
}

function flowers(pen: Pen, chance: () => number) {
  sky(pen, '#dbe7d3', '#a9c295')
  const hue = chance() * 360
  for (let flower = 0; flower < 24; flower++) {
    const [x, y, size] = [chance() * 100, 20 + chance() * 80, 3 + chance() * 5]
    box(pen, '#5d7f4c', x - 0.4, y, 0.8, 30)
    // The leaf's number is its angle in radians: 0 to 5 goes nearly once around the middle, which
    // is painted last, over the leaves.
    for (let leaf = 0; leaf < 6; leaf++)
      disc(
        pen,
        `hsl(${hue + chance() * 30} 66% 66%)`,
        x + Math.cos(leaf) * size,
        y + Math.sin(leaf) * size,
        size * 0.6,
      )
    disc(pen, '#f6cf5b', x, y, size * 0.5)
  }
}

/*
 * Scripts finger gestures against a TouchGestureMapper on a hand-driven clock and compares what it
 * sends with short readable strings. `fingers` builds the mapper with surroundings that record its
 * input and its callbacks in two lists. `play` feeds it one step after another and hands those
 * lists back to the table of gestures. The tests further down drive the mapper directly, because
 * they look at its callbacks or at the zoomed view.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { type Point, unitPoint } from '../layout/scene.ts'
import { isValidRemoteInput, type RemoteInput } from '../protocol/remoteInput.ts'
import { type ControlMode, TouchGestureMapper } from './TouchGestureMapper.ts'

/** The picture fills a stage of 400 x 200. */
const stage = { left: 0, top: 0, width: 400, height: 200 }

/**
 * Places become percentages with one decimal, so 0.5175 reads 51.8. Button 0 is left out: `down`
 * is the left button and `down2` the right one.
 */
const told = (input: RemoteInput) => {
  if (input.type === 'pointer') {
    const at = `${Math.round(input.x * 1000) / 10},${Math.round(input.y * 1000) / 10}`
    return `${input.phase}${input.button || ''} ${at}`
  }
  return input.type === 'wheel' ? `wheel ${input.dx},${input.dy}` : input.type
}

function fingers(mode: ControlMode, contentHeight = 200) {
  const clock = new ManualClock()
  const sent: string[] = []
  const heard: string[] = []
  const mapper = new TouchGestureMapper(
    {
      send: (input) => {
        // Checked before `told` rounds the numbers, so that input out of range fails here instead
        // of being hidden in a string.
        expect(isValidRemoteInput(input)).toBe(true)
        sent.push(told(input))
      },
      // A finger at 40,20 lies at 0.1,0.1 of the display, which the expectations write as 10,10.
      map: (point) => unitPoint(point, stage),
      viewport: () => ({ ...stage, contentWidth: 400, contentHeight }),
      view: ({ scale, x, y }) => heard.push(`view ${scale} ${x} ${y}`),
      released: () => heard.push('released'),
      longDragChanged: (dragging) => heard.push(`dragging ${dragging}`),
    },
    clock,
  )
  mapper.mode = mode
  return { clock, sent, heard, mapper }
}

/**
 * The three numbers are the finger's id, x and y in px; `wait` counts milliseconds, and `lock`
 * presses or releases the left button as a drag lock.
 */
type Step =
  ['down' | 'move' | 'lift' | 'taken', number, number, number] | ['wait', number] | ['lock', boolean]

async function play(mode: ControlMode, steps: Step[]) {
  const phone = fingers(mode)
  const last = new Map<number, Point>()
  for (const step of steps) {
    // Awaited, so that a long press that falls due has been sent before the next step.
    if (step[0] === 'wait') await phone.clock.advance(step[1])
    else if (step[0] === 'lock') phone.mapper.button(step[1])
    else {
      // A lift carries its point, which the mapper plays as one last move if the finger was
      // already dragging. Moved to 47 and lifted at 80, it sends `move 20,10` before `up 20,10`.
      // For `taken` the point is ignored.
      const [kind, id, x, y] = step
      last.set(id, { x, y })
      if (kind === 'down') phone.mapper.start(id, { x, y })
      else if (kind === 'move') phone.mapper.move(id, { x, y })
      else phone.mapper.end(id, kind === 'taken', { x, y })
    }
  }
  return phone
}

/**
 * In mouse mode a landing finger leaves the pointer alone, so a first tap clicks at its initial
 * 0.5,0.5.
 */
const clickInMiddle = ['down 50,50', 'up 50,50']

// Each row holds a name, the mode, the steps and everything sent, in order. A `release` stands
// wherever a further finger lands, since that lets go even when nothing is held. Wheel numbers
// follow the middle of the pair: both fingers 20 px up give 20, one of them alone gives 10.
test.each<[string, ControlMode, Step[], string[]]>([
  [
    'a tap clicks where the pointer is',
    'mouse',
    [
      ['down', 1, 40, 20],
      ['move', 1, 46, 20],
      ['lift', 1, 46, 20],
    ],
    clickInMiddle,
  ],
  [
    'a tap clicks where the finger is',
    'touch',
    [
      ['down', 1, 40, 20],
      ['move', 1, 46, 20],
      ['lift', 1, 46, 20],
    ],
    ['down 10,10', 'up 10,10'],
  ],
  [
    'a slide moves the pointer, the first 7 px included',
    'mouse',
    [
      ['down', 1, 40, 20],
      ['move', 1, 44, 20],
      ['move', 1, 47, 20],
      ['move', 1, 60, 40],
      ['lift', 1, 60, 40],
    ],
    ['move 51.8,50', 'move 55,60'],
  ],
  [
    'a slide drags from where the finger landed',
    'touch',
    [
      ['down', 1, 40, 20],
      ['move', 1, 47, 20],
      ['lift', 1, 80, 20],
    ],
    ['down 10,10', 'move 11.8,10', 'move 20,10', 'up 20,10'],
  ],
  [
    'a finger that rests presses before it moves',
    'mouse',
    [
      ['down', 1, 40, 20],
      ['wait', 399],
      ['wait', 1],
      ['move', 1, 44, 20],
      ['lift', 1, 44, 20],
    ],
    ['down 50,50', 'move 51,50', 'up 51,50'],
  ],
  [
    'two fingers click on the right',
    'mouse',
    [
      ['down', 1, 40, 20],
      ['wait', 100],
      ['down', 2, 90, 20],
      ['wait', 100],
      ['lift', 1, 40, 20],
      ['wait', 100],
      ['lift', 2, 90, 20],
    ],
    ['release', 'down2 50,50', 'up2 50,50'],
  ],
  [
    'a moment later they do nothing',
    'mouse',
    [
      ['down', 1, 40, 20],
      ['down', 2, 90, 20],
      ['wait', 301],
      ['lift', 1, 40, 20],
      ['lift', 2, 90, 20],
    ],
    ['release'],
  ],
  [
    'a right click is where the first finger landed',
    'touch',
    [
      ['down', 1, 40, 20],
      ['down', 2, 90, 20],
      ['lift', 2, 90, 20],
      ['lift', 1, 40, 20],
    ],
    ['release', 'down2 10,10', 'up2 10,10'],
  ],
  [
    'two fingers that go up together scroll down, both heard as one',
    'mouse',
    [
      ['down', 1, 40, 100],
      ['down', 2, 90, 100],
      ['move', 1, 40, 80],
      ['move', 2, 90, 80],
      ['move', 1, 40, 60],
      ['wait', 32],
      ['lift', 1, 40, 60],
      ['lift', 2, 90, 80],
    ],
    ['release', 'wheel 0,20', 'wheel 0,10'],
  ],
  [
    'in touch mode what lies between them scrolls',
    'touch',
    [
      ['down', 1, 40, 100],
      ['down', 2, 120, 100],
      ['move', 1, 40, 80],
      ['move', 2, 120, 80],
    ],
    ['release', 'move 20,50', 'wheel 0,20'],
  ],
  [
    'a third finger ends everything until all are up',
    'mouse',
    [
      ['down', 1, 40, 20],
      ['down', 2, 90, 20],
      ['down', 3, 140, 20],
      ['move', 1, 99, 99],
      ['lift', 1, 99, 99],
      ['lift', 2, 90, 20],
      ['lift', 3, 140, 20],
      ['down', 1, 40, 20],
      ['lift', 1, 40, 20],
    ],
    ['release', 'release', ...clickInMiddle],
  ],
  [
    'a second finger ends a drag',
    'touch',
    [
      ['down', 1, 40, 20],
      ['move', 1, 80, 20],
      ['down', 2, 200, 20],
      ['lift', 2, 200, 20],
      ['lift', 1, 80, 20],
    ],
    ['down 10,10', 'move 20,10', 'release'],
  ],
  [
    'a finger that the system takes away lets go and never clicks',
    'touch',
    [
      ['down', 1, 40, 20],
      ['move', 1, 80, 20],
      ['taken', 1, 80, 20],
    ],
    ['down 10,10', 'move 20,10', 'release'],
  ],
  [
    'with the drag lock on, a slide drags and a tap does nothing',
    'mouse',
    [
      ['lock', true],
      ['down', 1, 40, 20],
      ['wait', 500],
      ['move', 1, 80, 20],
      ['lift', 1, 80, 20],
      ['down', 1, 40, 20],
      ['lift', 1, 40, 20],
      ['lock', false],
    ],
    ['down 50,50', 'move 60,50', 'up 60,50'],
  ],
])('%s', async (_, mode, steps, sent) => {
  const phone = await play(mode, steps)
  expect(phone.sent).toEqual(sent)
  // An ended gesture may leave no timer behind, neither that of the long press nor one of the
  // finger pair.
  expect(phone.clock.pending).toBe(0)
})

test('a long press tells that it drags, and a right click ends a locked drag', async () => {
  const { mapper, heard, sent, clock } = fingers('mouse')
  mapper.start(1, { x: 9, y: 9 })
  await clock.advance(400)
  mapper.end(1)
  expect(heard).toEqual(['dragging true', 'dragging false'])
  // Emptied in place, because the mapper's `send` goes on pushing into this same array.
  sent.length = 0
  mapper.button(true)
  mapper.click(0)
  // The left click before it sends nothing while the lock holds that button. This one releases
  // first, which is why the next left click works again.
  mapper.click(2)
  mapper.click(0)
  expect(sent).toEqual(['down 50,50', 'release', 'down2 50,50', 'up2 50,50', 'down 50,50', 'up 50,50'])
  expect(heard.at(-1)).toBe('released')
})

// The scale is the new distance over the old: 112 / 100 gives 1.12 and 216 / 200 gives 1.08. The
// last two rows would come to 10 and 0.25 and are held at 4 and 1.
test.each([
  ['12 px are enough from 100 px apart', 100, 12, 1.12],
  ['but not from 200', 200, 12, 1],
  ['there it takes 16', 200, 16, 1.08],
  ['it ends at four times the size', 20, 180, 4],
  ['and at the whole picture', 200, -150, 1],
])('zooming: %s', async (_, apart, wider, scale) => {
  const { mapper, sent } = fingers('mouse')
  mapper.start(1, { x: 200 - apart / 2, y: 100 })
  mapper.start(2, { x: 200 + apart / 2, y: 100 })
  mapper.move(1, { x: 200 - (apart + wider) / 2, y: 100 })
  mapper.move(2, { x: 200 + (apart + wider) / 2, y: 100 })
  expect(mapper.transform).toEqual({ scale, x: 0, y: 0 })
  // Zooming stays on the phone; the one `release` comes from the second finger landing.
  expect(sent).toEqual(['release'])
})

test('what lies between the fingers stays there while they zoom, as far as the edges allow', () => {
  const { mapper } = fingers('mouse', 80)
  // The fingers go from 100 to 200 px apart, so each pinch doubles the scale while their middle
  // travels from `centre` to `to`.
  const pinch = (centre: Point, to: Point) => {
    mapper.start(1, { x: centre.x - 50, y: centre.y })
    mapper.start(2, { x: centre.x + 50, y: centre.y })
    mapper.move(1, { x: to.x - 100, y: to.y })
    mapper.move(2, { x: to.x + 100, y: to.y })
    mapper.end(1)
    mapper.end(2)
  }
  pinch({ x: 300, y: 100 }, { x: 300, y: 100 })
  // 100 px right of the middle: the picture goes left by as much. It still fits the height.
  expect(mapper.transform).toEqual({ scale: 2, x: -100, y: 0 })
  pinch({ x: 200, y: 100 }, { x: 100, y: 20 })
  // At scale 2 and x -100, the middle of the stage shows what lies 50 px right of the picture's
  // centre. At scale 4 that is 200 px, and to stand at 100 it needs x = 100 - 200 - 200 = -300.
  // For y the fingers ask for -80, but a picture 320 px high on a stage of 200 can move only 60.
  expect(mapper.transform).toEqual({ scale: 4, x: -300, y: -60 })
  mapper.resetView()
  expect(mapper.transform).toEqual({ scale: 1, x: 0, y: 0 })
})

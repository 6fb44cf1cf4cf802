/*
 * Feeds plain pointer, wheel and key objects to the input classes and compares what they would
 * send to the computer. `picture` joins a real `TouchGestureMapper` and a real `StageInput`
 * through one `send`, so a single list shows the order of what both send, while a second list
 * notes calls back to the view. Coordinates go in as window pixels and come out as parts of the
 * picture from 0 to 1. The last test needs no stage and drives `HardwareKeys` alone.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { type Rotation, scenePoint, sceneRect, unitPoint } from '../layout/scene.ts'
import type { RemoteInput } from '../protocol/remoteInput.ts'
import { HardwareKeys } from './HardwareKeys.ts'
import { StageInput } from './StageInput.ts'
import { TouchGestureMapper } from './TouchGestureMapper.ts'

/** A picture of 200 x 100 in the middle of a stage of 400 x 300, both turned or not. */
function picture(rotation: Rotation = 0) {
  // Both boxes are in window pixels, so a turn swaps their sides: the picture's middle is at 200,
  // 150 unturned and at 150, 200 turned.
  const scene = { left: 0, top: 0, width: rotation ? 300 : 400, height: rotation ? 400 : 300 }
  const video = rotation
    ? { left: 100, top: 100, width: 100, height: 200 }
    : { left: 100, top: 100, width: 200, height: 100 }
  const sent: RemoteInput[] = []
  const heard: string[] = []
  const state = { open: true }
  const send = (input: RemoteInput) => void sent.push(input)
  const mapper = new TouchGestureMapper(
    {
      send,
      // Takes points of the scene, not of the window. Turned, the box of 100 x 200 becomes 200 x
      // 100 at 100, 100 again, which is why one viewport serves both rotations.
      map: (point) => unitPoint(point, sceneRect(video, scene, rotation)),
      viewport: () => ({ left: 0, top: 0, width: 400, height: 300, contentWidth: 200, contentHeight: 100 }),
      view: () => {},
    },
    new ManualClock(),
  )
  const stage = new StageInput(mapper, {
    send,
    // Read at every call, so a test can shut the input after the stage has been built.
    canInput: () => state.open,
    rotation: () => rotation,
    scene: () => scene,
    video: () => video,
    secondFinger: () => heard.push('second finger'),
    leftTyping: () => {},
    // `stage` is looked up only when this runs. Called from within the constructor it would throw,
    // because the constant isn't assigned yet.
    releaseAll: () => {
      heard.push('release all')
      stage.forget()
      mapper.cancel()
    },
  })
  return { mapper, stage, sent, heard, state }
}

/**
 * Pointer events carry button -1 when no button changed, so moves pass that instead of the
 * default.
 */
const at = (clientX: number, clientY: number, button = 0, pointerType = 'mouse', pointerId = 1) => ({
  pointerId,
  pointerType,
  button,
  clientX,
  clientY,
})
const pointer = (phase: string, x: number, y: number, button = 0) => ({
  type: 'pointer',
  phase,
  x,
  y,
  button,
})

test('a mouse is the computer’s mouse on the picture, and stays it while it drags', () => {
  const { stage, sent, mapper } = picture()
  // The picture begins at 100, 100, so a mouse at 50, 50 is beside it and neither moves nor
  // presses anything.
  expect(stage.move(at(50, 50, -1))).toBe(false)
  expect(stage.down(at(50, 50))).toBe(false)
  stage.move(at(200, 150, -1))
  stage.down(at(200, 150, 2))
  // Far to the right of the picture, yet the drag goes on: (900 - 100) / 200 is 4, which is held
  // at 1.
  stage.move(at(900, 150, -1))
  stage.up(at(900, 150, 2))
  expect(sent).toEqual([
    pointer('move', 0.5, 0.5),
    pointer('down', 0.5, 0.5, 2),
    pointer('move', 1, 0.5),
    pointer('up', 1, 0.5, 2),
  ])
  // Mouse and fingers share this cursor, so it has to follow the mouse too.
  expect(mapper.cursor).toEqual({ x: 1, y: 0.5 })
})

test('side buttons do nothing, and the button that went down is the one that goes up', () => {
  const { stage, sent } = picture()
  stage.down(at(200, 150, 3))
  stage.up(at(200, 150, 3))
  expect(sent).toEqual([])
  stage.down(at(200, 150, 0))
  // The release names button 2, but what is sent must be 0, or the computer would keep the left
  // button down.
  stage.up(at(200, 150, 2))
  expect(sent).toEqual([pointer('down', 0.5, 0.5), pointer('up', 0.5, 0.5)])
})

test('fingers beside the picture count in mouse mode, and beside another finger', () => {
  const { stage, sent, heard, mapper } = picture()
  const finger = (id: number, x: number) => at(x, 20, 0, 'touch', id)
  expect(stage.down(finger(1, 20))).toBe(true)
  stage.up(finger(1, 20))
  // In mouse mode a tap clicks where the cursor is, here still the middle, and not under the
  // finger.
  expect(sent).toEqual([pointer('down', 0.5, 0.5), pointer('up', 0.5, 0.5)])
  mapper.mode = 'touch'
  expect(stage.down(finger(1, 20))).toBe(false)
  expect(stage.down(at(200, 150, 0, 'touch', 1))).toBe(true)
  // At y 20 this finger is above the picture too; it counts because the first one is already down
  // on it.
  expect(stage.down(finger(2, 20))).toBe(true)
  expect(heard).toEqual(['second finger'])
})

test('a pointer that is lost lets go of everything, one that went up does not', () => {
  const { stage, sent, heard } = picture()
  stage.down(at(200, 150))
  stage.up(at(200, 150))
  // Browsers report a lost capture after an ordinary release as well, so this must stay without
  // effect once the button is up.
  stage.lost(at(200, 150))
  expect(heard).toEqual([])
  stage.down(at(200, 150))
  stage.lost(at(200, 150))
  expect(heard).toEqual(['release all'])
  expect(sent.at(-1)).toEqual({ type: 'release' })
  // A late release finds nothing held any more, so the last thing sent stays the same.
  stage.up(at(200, 150))
  expect(sent.at(-1)).toEqual({ type: 'release' })
})

test('nothing reaches a computer that takes no input', () => {
  const { stage, sent, state } = picture()
  state.open = false
  const turn = { ...at(200, 150), deltaX: 0, deltaY: 3, deltaMode: 0 }
  expect([stage.down(at(200, 150)), stage.move(at(200, 150)), stage.wheel(turn)]).toEqual([
    false,
    false,
    false,
  ])
  expect(sent).toEqual([])
})

// Delta mode 1 counts lines, and 3 of them make 48, so 16 px each. On the turned picture a
// movement of 0, 3 becomes 3, -0; `toEqual` tells -0 from 0, hence the sign.
test.each<[string, Rotation, number, RemoteInput]>([
  ['in lines', 0, 1, { type: 'wheel', dx: 0, dy: 48 }],
  ['on a turned picture', 90, 0, { type: 'wheel', dx: 3, dy: -0 }],
])('a wheel turns %s where it is', (_, rotation, deltaMode, turn) => {
  const { stage, sent } = picture(rotation)
  const [x, y] = rotation ? [150, 200] : [200, 150]
  stage.wheel({ clientX: x, clientY: y, deltaX: 0, deltaY: 3, deltaMode })
  // The move comes first, so that the computer scrolls what lies under the pointer.
  expect(sent).toEqual([pointer('move', 0.5, 0.5), turn])
})

test('a finger that goes up the turned phone moves the pointer as the picture shows it', () => {
  const { stage, mapper } = picture(90)
  const finger = (x: number, y: number) => at(x, y, 0, 'touch')
  stage.down(finger(150, 200))
  // Going up 40 px is going left in the scene. The cursor moves by 40 / 400 of the viewport's
  // width, from 0.5 to 0.4; the next 30 px to the left are 30 / 300 of its height.
  stage.move(finger(150, 160))
  expect(mapper.cursor).toEqual({ x: 0.4, y: 0.5 })
  stage.move(finger(120, 160))
  expect(mapper.cursor).toEqual({ x: 0.4, y: 0.6 })
  const turned = { left: 10, top: 20, width: 300, height: 400 }
  // The scene's origin is the window's top right corner of the box: 20 - 20 and 10 + 300 - 310 are
  // both 0.
  expect(scenePoint({ x: 310, y: 20 }, turned, 90)).toEqual({ x: 0, y: 0 })
})

test('keys that are held here are held there; all go up with the Command key', () => {
  const sent: string[] = []
  const keys = new HardwareKeys(
    (input) => input.type === 'key' && sent.push(`${input.code} ${input.down ? 'down' : 'up'}`),
    () => true,
    () => {},
  )
  const key = (code: string, keyCode = 0) => ({ code, keyCode, isComposing: false })
  expect(keys.down(key('MetaLeft'))).toBe(true)
  keys.down(key('KeyC'))
  // What these keys do is the phone's own business.
  expect(keys.down(key('AudioVolumeUp'))).toBe(false)
  // Key code 229 marks a key that an input method is handling; its text comes another way.
  expect(keys.down(key('KeyA', 229))).toBe(false)
  keys.up('MetaLeft')
  // Macs report no release for a key let go while Command is held, so releasing Command already
  // let go of C, and before itself. A release that does come later finds nothing to do.
  expect(keys.up('KeyC')).toBe(false)
  expect(sent).toEqual(['MetaLeft down', 'KeyC down', 'KeyC up', 'MetaLeft up'])
})

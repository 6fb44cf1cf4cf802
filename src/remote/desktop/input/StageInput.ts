import {
  type Point,
  type Rect,
  type Rotation,
  sceneDelta,
  scenePoint,
  sceneRect,
  unitPoint,
} from '../layout/scene.ts'
import { clampWheel, type RemoteButton, type RemoteInput } from '../protocol/remoteInput.ts'
import { finishRemoteField, focusedRemoteField } from './remoteField.ts'
import type { TouchGestureMapper } from './TouchGestureMapper.ts'

const lineHeightPx = 16

interface Surroundings {
  send: (input: RemoteInput) => void
  /** Connected, and nothing is being switched. */
  canInput: () => boolean
  rotation: () => Rotation
  /** The scene and the picture in it, as they stand in the window. */
  scene: () => Rect
  video: () => Rect
  /** A second finger is about to land: what moves the picture by itself has to leave it where it is. */
  secondFinger: () => void
  /** Somebody pointed at the picture while typing: modifiers that are still held are let go. */
  leftTyping: () => void
  /** A pointer was lost in the middle of something. */
  releaseAll: () => void
}

type Pointer = Pick<PointerEvent, 'pointerId' | 'pointerType' | 'button' | 'clientX' | 'clientY'>

const contains = ({ left, top, width, height }: Rect, { x, y }: Point) =>
  x >= left && x <= left + width && y >= top && y <= top + height

const isTouch = ({ pointerType }: Pointer) => pointerType === 'touch' || pointerType === 'pen'
const isMouseButton = (button: number): button is RemoteButton => [0, 1, 2].includes(button)

/** Leads what fingers, pens, mice and wheels do on the picture to the mapper or straight to the computer. */
export class StageInput {
  /** The pointers that are down, and the button that each has pressed. */
  readonly #active = new Map<number, { touch: boolean; button: RemoteButton }>()

  constructor(
    private readonly mapper: TouchGestureMapper,
    private readonly around: Surroundings,
  ) {}

  /** Listens to the element that surrounds the picture; can be given as its `ref`. */
  attach = (stage: HTMLElement) => {
    const ended = new AbortController()
    const on = <Type extends keyof HTMLElementEventMap>(
      type: Type,
      listener: (event: HTMLElementEventMap[Type]) => void,
    ) => stage.addEventListener(type, listener, { signal: ended.signal, passive: false })

    on('pointerdown', (event) => {
      if (!this.#takes(event)) return
      const field = focusedRemoteField()
      // The computer's cursor still stands where that belongs.
      if (field) finishRemoteField(field)
      this.down(event)
      event.preventDefault()
      stage.setPointerCapture(event.pointerId)
      if (!field) return stage.focus({ preventScroll: true })
      this.around.leftTyping()
    })
    // Some browsers tell of a move at once, all of them with the next frame. Two fingers are in no such haste.
    const isToldAtOnce = (event: PointerEvent) =>
      'onpointerrawupdate' in stage && isTouch(event) && this.#touches() === 1
    on('pointerrawupdate', (event) => {
      if (isToldAtOnce(event as PointerEvent)) this.move(event as PointerEvent)
    })
    on('pointermove', (event) => {
      if (!isToldAtOnce(event) && this.move(event)) event.preventDefault()
    })
    on('pointerup', (event) => this.up(event) && event.preventDefault())
    on('pointercancel', (event) => this.cancel(event))
    on('lostpointercapture', (event) => this.lost(event))
    on('wheel', (event) => this.wheel(event) && event.preventDefault())
    // Some browsers move the focus only now.
    on('mousedown', (event) => event.preventDefault())
    on('contextmenu', (event) => event.preventDefault())
    return () => ended.abort()
  }

  /** What is down is no longer followed. */
  forget() {
    this.#active.clear()
  }

  #takes(event: Pointer) {
    if (!this.around.canInput()) return false
    const touch = isTouch(event)
    if (!touch && !isMouseButton(event.button)) return false
    const reachesBeyond = touch && (this.mapper.mode === 'mouse' || this.#active.size > 0)
    return reachesBeyond || this.#isOnVideo(event)
  }

  /** These answer whether the event was meant for the computer. */
  down(event: Pointer): boolean {
    if (!this.#takes(event)) return false
    const touch = isTouch(event)
    if (touch && this.#touches() === 1) this.around.secondFinger()
    const button = isMouseButton(event.button) ? event.button : 0
    this.#active.set(event.pointerId, { touch, button })
    if (touch) this.mapper.start(event.pointerId, this.#inScene(event))
    else this.mapper.pointer('down', this.#onVideo(event), button)
    return true
  }

  move(event: Pointer): boolean {
    if (!this.around.canInput()) return false
    const isActive = this.#active.has(event.pointerId)
    if (isTouch(event)) {
      if (isActive) this.mapper.move(event.pointerId, this.#inScene(event))
      return isActive
    }
    if (!isActive && !this.#isOnVideo(event)) return false
    this.mapper.pointer('move', this.#onVideo(event))
    return true
  }

  up(event: Pointer): boolean {
    const pointer = this.#active.get(event.pointerId)
    if (!pointer || !this.around.canInput()) return false
    this.#active.delete(event.pointerId)
    if (pointer.touch) this.mapper.end(event.pointerId, false, this.#inScene(event))
    // Of several buttons the last one to go up is told, which needn't be the one that went down.
    else this.mapper.pointer('up', this.#onVideo(event), pointer.button)
    return true
  }

  cancel({ pointerId }: Pointer) {
    this.mapper.end(pointerId, true)
    this.#active.delete(pointerId)
    this.around.releaseAll()
  }

  lost({ pointerId }: Pointer) {
    if (this.#active.has(pointerId)) this.around.releaseAll()
  }

  wheel(event: Pick<WheelEvent, 'clientX' | 'clientY' | 'deltaX' | 'deltaY' | 'deltaMode'>): boolean {
    if (!this.around.canInput()) return false
    const { width, height } = this.around.video()
    if (width > 0 && height > 0 && this.#isOnVideo(event)) this.mapper.pointer('move', this.#onVideo(event))
    const turn = sceneDelta({ x: event.deltaX, y: event.deltaY }, this.around.rotation())
    const unit = event.deltaMode === 1 ? lineHeightPx : 1
    this.around.send({ type: 'wheel', dx: clampWheel(turn.x * unit), dy: clampWheel(turn.y * unit) })
    return true
  }

  #touches() {
    return [...this.#active.values()].filter(({ touch }) => touch).length
  }

  #inScene({ clientX: x, clientY: y }: Pick<Pointer, 'clientX' | 'clientY'>) {
    return scenePoint({ x, y }, this.around.scene(), this.around.rotation())
  }

  #video() {
    return sceneRect(this.around.video(), this.around.scene(), this.around.rotation())
  }

  #isOnVideo(event: Pick<Pointer, 'clientX' | 'clientY'>) {
    return contains(this.#video(), this.#inScene(event))
  }

  #onVideo(event: Pick<Pointer, 'clientX' | 'clientY'>) {
    return unitPoint(this.#inScene(event), this.#video())
  }
}

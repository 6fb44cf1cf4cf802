import { flushSync } from 'react-dom'
import { Store } from '#shared/Store.ts'
import { HardwareKeys } from '../input/HardwareKeys.ts'
import { KeyboardPreference } from '../input/keyboard/KeyboardPreference.ts'
import { focusRemoteField } from '../input/remoteField.ts'
import { StageInput } from '../input/StageInput.ts'
import { type ControlMode, TouchGestureMapper } from '../input/TouchGestureMapper.ts'
import {
  type Point,
  type Rotation,
  type Size,
  scenePoint,
  sceneRect,
  unitPoint,
  unmoved,
  type ViewTransform,
} from '../layout/scene.ts'
import { TypingPicture } from '../layout/TypingPicture.ts'
import type { RemoteDesktopFrameRate, RemoteDesktopQuality } from '../protocol/remoteDesktop.ts'
import type { RemoteInput } from '../protocol/remoteInput.ts'
import { RemoteDesktopController } from '../session/RemoteDesktopController.ts'
import { initialRemoteDesktopSnapshot, type RemoteDesktopSnapshot } from '../session/snapshot.ts'
import { isSwitching, type RemoteDesktopCommand } from '../session/Viewing.ts'
import { DesktopSound, type SoundPlayer } from './DesktopSound.ts'
import { HeldElement } from './HeldElement.ts'

export type DesktopSheet = 'displays' | 'quality' | 'controls'

interface View {
  snapshot: RemoteDesktopSnapshot
  /** The computer's screen as it arrives. */
  stream: MediaStream | undefined
  /** How large the picture really is. */
  videoSize: Size | undefined
  mode: ControlMode
  transform: ViewTransform
  /** The computer's pointer, told here only while the picture follows it. */
  cursor: Point
  keyboardOpen: boolean
  sheet: DesktopSheet | undefined
  controlsHidden: boolean
  showsMouseButtons: boolean
  dragLocked: boolean
  longDragging: boolean
  /** Grows whenever the computer was told to let go of everything. */
  releaseVersion: number
}

/** How the view stands, as far as hands on it have to know. */
interface Arrangement {
  rotation: Rotation
  landscape: boolean
  /** The phone was turned since the keyboard opened. */
  geometryChanged: boolean
  /** How far the picture is moved at the moment so that what is typed stays in sight. */
  follow: Point
  /** Does something that gives the picture more room or less; all of it is drawn on return. */
  changeRoom: (picture: HTMLElement, change: () => void) => void
}

export const canInput = (snapshot: RemoteDesktopSnapshot) =>
  snapshot.phase === 'connected' && !isSwitching(snapshot)

/**
 * A computer's desktop as somebody looks at it and works on it. Whatever changes what a hand does there goes by
 * `#releaseAll` first, so that nothing stays held on the computer.
 */
export class OpenDesktop extends Store<View> {
  readonly scene = new HeldElement()
  readonly stage = new HeldElement()
  readonly picture = new HeldElement()
  readonly pointer = new HeldElement(() => this.#placePointer())
  readonly closeButton = new HeldElement()
  readonly keyboard = new KeyboardPreference()
  readonly sound: DesktopSound
  readonly mapper: TouchGestureMapper
  readonly typing: TypingPicture
  readonly hands: StageInput
  readonly #keys: HardwareKeys
  #controller: RemoteDesktopController | undefined
  #arrangement: Arrangement = {
    rotation: 0,
    landscape: false,
    geometryChanged: false,
    follow: { x: 0, y: 0 },
    changeRoom: (_, change) => change(),
  }
  #frame = 0

  constructor(
    private readonly command: RemoteDesktopCommand,
    private readonly onBack: (listener: () => void) => () => void,
    player: SoundPlayer,
  ) {
    super({
      snapshot: initialRemoteDesktopSnapshot,
      stream: undefined,
      videoSize: undefined,
      mode: 'mouse',
      transform: unmoved,
      cursor: { x: 0.5, y: 0.5 },
      keyboardOpen: false,
      sheet: undefined,
      controlsHidden: false,
      showsMouseButtons: true,
      dragLocked: false,
      longDragging: false,
      releaseVersion: 0,
    })
    this.sound = new DesktopSound(player, (enabled) => this.#controller?.setSystemAudio(enabled) ?? false)
    const { scene, stage, picture } = this
    const inScene = (element: HeldElement) => sceneRect(element.rect(), scene.rect(), this.rotation())
    this.mapper = new TouchGestureMapper({
      send: this.send,
      map: (point) => unitPoint(point, inScene(picture)),
      viewport: () => {
        const { offsetWidth = 0, offsetHeight = 0 } = picture.element ?? {}
        return { ...inScene(stage), contentWidth: offsetWidth, contentHeight: offsetHeight }
      },
      view: (transform) => this.change({ transform }),
      cursorChanged: () => this.#pointerMoved(),
      released: () => this.#released(),
      longDragChanged: (longDragging) => this.change({ longDragging }),
    })
    this.typing = new TypingPicture(this.mapper, (transform) => this.change({ transform }))
    this.hands = new StageInput(this.mapper, {
      send: this.send,
      canInput: this.#canInput,
      rotation: this.rotation,
      scene: scene.rect,
      video: picture.rect,
      secondFinger: () => this.typing.takeOver(this.#arrangement.follow),
      leftTyping: () => this.#letGoOfModifiers(),
      releaseAll: () => this.#releaseAll(),
    })
    this.#keys = new HardwareKeys(
      this.send,
      () => this.#canInput() && this.#hasKeyboardFocus(),
      () => this.#leavePicture(),
    )
  }

  /** Connects; the answer ends it all. */
  open = () => {
    const controller = new RemoteDesktopController(
      this.command,
      (snapshot) => this.#follow(snapshot),
      (stream) => this.change({ stream, ...(!stream && { videoSize: undefined }) }),
      undefined,
      this.sound.hear,
    )
    this.#controller = controller
    this.change({ snapshot: controller.snapshot })
    void controller.connect()

    const ended = new AbortController()
    const { signal } = ended
    const looked = () => this.#setHidden(document.hidden)
    window.addEventListener('blur', () => this.#releaseAll(), { signal })
    document.addEventListener('visibilitychange', looked, { signal })
    const stopKeys = this.#keys.listen()
    const stopWaiting = this.onBack(controller.computerIsBack)
    return () => {
      ended.abort()
      stopKeys()
      stopWaiting()
      cancelAnimationFrame(this.#frame)
      this.#releaseAll()
      controller.close()
    }
  }

  reconnect = () => {
    this.#releaseAll()
    void this.#controller?.connect(this.snapshot().snapshot.displayId)
  }

  /** Does one thing on the computer, if that is possible now. */
  readonly send = (input: RemoteInput) => void this.#controller?.input(input)

  readonly rotation = () => this.#arrangement.rotation

  /** A place of the window within the scene. */
  readonly inScene = ({ clientX: x, clientY: y }: Pick<PointerEvent, 'clientX' | 'clientY'>) =>
    scenePoint({ x, y }, this.scene.rect(), this.rotation())

  readonly releaseKeys = () => this.#releaseAll()

  setMode = (mode: ControlMode) => {
    if (mode === this.snapshot().mode) return
    this.#releaseAll()
    this.mapper.mode = mode
    this.change({ mode })
  }

  setDragLock = (locked: boolean) => {
    this.mapper.button(locked)
    this.change({ dragLocked: locked })
  }

  showMouseButtons = (showsMouseButtons: boolean) => this.change({ showsMouseButtons })

  fit = () => this.mapper.resetView()

  openSheet = (sheet: DesktopSheet) => {
    this.closeKeyboard()
    this.#releaseAll()
    this.change({ sheet })
  }

  closeSheet = () => this.change({ sheet: undefined })

  toggleControls = () => {
    this.closeKeyboard()
    this.#releaseAll()
    this.change({ controlsHidden: !this.snapshot().controlsHidden, sheet: undefined })
  }

  toggleKeyboard = () => {
    if (this.snapshot().keyboardOpen) return this.closeKeyboard()
    this.#releaseAll()
    this.#changeRoom(() => {
      this.typing.open()
      this.change({ keyboardOpen: true, sheet: undefined, cursor: this.mapper.cursor })
    })
    // Phones bring up their keyboard only within the tap.
    if (this.keyboard.snapshot().mode === 'ime' && this.#canInput()) focusRemoteField(document)
  }

  closeKeyboard = () => {
    if (!this.snapshot().keyboardOpen) return
    this.#releaseAll()
    const { geometryChanged } = this.#arrangement
    this.#changeRoom(() => {
      this.typing.close(geometryChanged)
      this.change({ keyboardOpen: false })
    })
    this.stage.element?.focus({ preventScroll: true })
  }

  /** Leads the keyboard to the buttons around the picture. */
  #leavePicture() {
    this.closeKeyboard()
    this.#releaseAll()
    flushSync(() => this.change({ controlsHidden: false }))
    this.closeButton.element?.focus({ focusVisible: true })
  }

  chooseDisplay = async (displayId: string) => {
    this.closeSheet()
    const { snapshot } = this.snapshot()
    const { switchingDisplayId, displayError } = snapshot
    if (displayId === snapshot.displayId && switchingDisplayId === undefined && !displayError) return
    this.#releaseAll()
    if (await this.#controller?.selectDisplay(displayId)) this.mapper.resetView()
  }

  chooseQuality = (quality: RemoteDesktopQuality) => {
    this.#releaseAll()
    this.closeSheet()
    void this.#controller?.setQuality(quality)
  }

  chooseFrameRate = (frameRate: RemoteDesktopFrameRate) => {
    this.#releaseAll()
    void this.#controller?.setFrameRate(frameRate)
  }

  /** The picture's own size, once it is known. */
  showVideoSize = ({ width, height }: Size) => {
    if (width > 1 && height > 1) this.change({ videoSize: { width, height } })
  }

  /** Hears of every new arrangement, after it was drawn. */
  arranged(next: Arrangement) {
    const { rotation, landscape } = this.#arrangement
    this.#arrangement = next
    if (rotation === next.rotation && landscape === next.landscape) return
    this.#releaseAll()
    this.mapper.resetView()
  }

  #canInput = () => canInput(this.snapshot().snapshot)

  /** What lies over the view, a sheet of its own included, has the keys. */
  #hasKeyboardFocus() {
    const { activeElement } = document
    const scene = this.scene.element
    const isHere = scene?.contains(activeElement) || activeElement?.contains(scene ?? null)
    return isHere === true && this.snapshot().sheet === undefined
  }

  #follow(snapshot: RemoteDesktopSnapshot) {
    const before = this.snapshot().snapshot
    this.change({ snapshot })
    const hasTurned =
      before.phase !== snapshot.phase ||
      before.switchingDisplayId !== snapshot.switchingDisplayId ||
      before.switchingQuality !== snapshot.switchingQuality ||
      before.switchingFrameRate !== snapshot.switchingFrameRate
    if (hasTurned) this.#releaseAll()
    this.sound.follow(snapshot)
  }

  #setHidden(hidden: boolean) {
    if (hidden) this.#releaseAll()
    this.sound.setSilent(hidden)
    this.sound.follow(this.snapshot().snapshot)
  }

  /** Ends every gesture here and lets go of every key and button there. */
  #releaseAll() {
    this.hands.forget()
    this.mapper.cancel()
  }

  #released() {
    this.#keys.forget()
    this.change({ dragLocked: false })
    this.#letGoOfModifiers()
  }

  /** Those of the drawn keyboard, which hears it by the number. */
  #letGoOfModifiers() {
    this.change({ releaseVersion: this.snapshot().releaseVersion + 1 })
  }

  #changeRoom(change: () => void) {
    if (this.picture.element) this.#arrangement.changeRoom(this.picture.element, change)
    else change()
  }

  #pointerMoved() {
    this.#placePointer()
    const { keyboardOpen, mode, transform } = this.snapshot()
    const follows =
      keyboardOpen && mode === 'mouse' && transform.scale === 1 && !this.typing.snapshot().movedByHand
    if (!follows || this.#frame) return
    this.#frame = requestAnimationFrame(() => {
      this.#frame = 0
      this.change({ cursor: this.mapper.cursor })
    })
  }

  /** Its place is told in parts of the element, which covers the picture. */
  #placePointer() {
    const { x, y } = this.mapper.cursor
    if (this.pointer.element) this.pointer.element.style.transform = `translate(${x * 100}%, ${y * 100}%)`
  }
}

import { isComposingKey } from '#ui/composingKey.ts'
import { isAllowedKeyCode, type RemoteInput } from '../protocol/remoteInput.ts'

const ownKeys = 'input, textarea, select, button, [contenteditable]:not([contenteditable="false"])'

const isWayOut = ({ code, ctrlKey, altKey }: KeyboardEvent) => code === 'Home' && ctrlKey && altKey

/** The keys of a keyboard that is connected to the phone, pressed and held on the computer just as they are here. */
export class HardwareKeys {
  readonly #held = new Set<string>()

  constructor(
    private readonly send: (input: RemoteInput) => void,
    private readonly canInput: () => boolean,
    /** The way out for whoever has no mouse: the computer gets Tab and Escape, too. */
    private readonly leave: () => void,
  ) {}

  /** Hears them before anything else in the window does. */
  listen = () => {
    const ended = new AbortController()
    const hear = (type: 'keydown' | 'keyup', handle: (event: KeyboardEvent) => boolean) =>
      window.addEventListener(
        type,
        (event) => {
          if (!handle(event)) return
          event.preventDefault()
          event.stopImmediatePropagation()
        },
        { capture: true, signal: ended.signal },
      )
    hear('keydown', (event) => {
      if (isWayOut(event) && this.canInput()) {
        this.leave()
        return true
      }
      const hasOwnUse = event.target instanceof Element && event.target.closest(ownKeys)
      return !hasOwnUse && this.down(event)
    })
    hear('keyup', (event) => this.up(event.code))
    return () => ended.abort()
  }

  down({ code, isComposing, keyCode }: Pick<KeyboardEvent, 'code' | 'isComposing' | 'keyCode'>): boolean {
    if (!this.canInput() || isComposingKey({ isComposing, keyCode }) || !isAllowedKeyCode(code)) return false
    this.#held.add(code)
    this.send({ type: 'key', code, down: true })
    return true
  }

  up(code: string): boolean {
    const wasHeld = this.#held.has(code)
    // Apple's systems never tell that a letter went up while Command was down.
    const released = code.startsWith('Meta') ? [...this.#held].reverse() : wasHeld ? [code] : []
    for (const key of released) {
      this.#held.delete(key)
      this.send({ type: 'key', code: key, down: false })
    }
    return wasHeld
  }

  /** The computer was told to let go of everything. */
  forget() {
    this.#held.clear()
  }
}

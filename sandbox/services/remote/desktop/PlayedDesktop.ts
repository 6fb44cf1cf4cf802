import type { Input } from './inputs.ts'
import { Notes } from './Notes.ts'

export interface Click {
  x: number
  y: number
  button: number
}

const mostInputs = 5000
const mostClicks = 6
const shortcutKeys = /^(?:Control|Alt|Meta)/
const modifiers = /^(?:Shift|Control|Alt|Meta|CapsLock)/

/** What stands on a computer's displays after all that phones have done to it. */
export class PlayedDesktop {
  readonly notes = new Notes()
  pointer = { x: 0.5, y: 0.5 }
  /** What is held down at the moment. */
  readonly keys = new Set<string>()
  readonly buttons = new Set<number>()
  readonly clicks: Click[] = []
  readonly scrolled = { x: 0, y: 0 }
  /** The last keys that were pressed together, such as "ControlLeft + KeyC". */
  shortcut = ''
  /** All that arrived, oldest first. */
  readonly inputs: Input[] = []

  apply(input: Input) {
    this.inputs.push(input)
    if (this.inputs.length > mostInputs) this.inputs.shift()
    if (input.type === 'pointer') this.#point(input)
    else if (input.type === 'key') this.#press(input)
    else if (input.type === 'text') this.notes.insert(input.text)
    else if (input.type === 'release') this.release()
    else {
      this.scrolled.x += input.dx
      this.scrolled.y += input.dy
    }
  }

  /** Lets go of everything. */
  release() {
    this.keys.clear()
    this.buttons.clear()
  }

  #point({ phase, x, y, button = 0 }: Input & { type: 'pointer' }) {
    this.pointer = { x, y }
    if (phase === 'up') this.buttons.delete(button)
    if (phase !== 'down') return
    this.buttons.add(button)
    this.clicks.push({ x, y, button })
    if (this.clicks.length > mostClicks) this.clicks.shift()
  }

  #press({ code, down }: Input & { type: 'key' }) {
    if (!down) {
      this.keys.delete(code)
      return
    }
    this.keys.add(code)
    const held = [...this.keys]
    if (modifiers.test(code)) return
    if (held.some((key) => shortcutKeys.test(key))) this.shortcut = held.join(' + ')
    else
      this.notes.press(
        code,
        held.some((key) => key.startsWith('Shift')),
      )
  }
}

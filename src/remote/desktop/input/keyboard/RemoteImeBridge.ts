import { splitGraphemes } from '#shared/text/graphemes.ts'
import { remoteDesktopLimits } from '../../protocol/remoteDesktopLimits.ts'
import { isAllowedKeyCode, type RemoteInput, splitRemoteText } from '../../protocol/remoteInput.ts'
import { onRemoteFieldFinish, onRemoteFieldReset } from '../remoteField.ts'
import { type Chord, chordInputs, editingKeys } from './editingKeys.ts'

/** Always stands first in the field: keyboards tell of a deletion only where there is something to delete. */
const zeroWidthSpace = '\u200b'
const navigationKeyPattern = /^(?:Arrow(?:Up|Down|Left|Right)|Home|End|PageUp|PageDown|Tab|Escape|F\d{1,2})$/
const modifierPattern = /^(?:Control|Shift|Alt|Meta)(?:Left|Right)$/
const editedKeys = ['Enter', 'Backspace', 'Delete']
/** Keyboards of phones report it for every key that their input method handles. */
const unknownKeyCode = 229

interface Options {
  send: (input: RemoteInput) => void
  /** Whether anything may be typed at the moment. */
  enabled: () => boolean
  onComposing: (composing: boolean) => void
  /** The controlled computer's. */
  platform: () => string | undefined
}

/**
 * Brings to the computer what the phone's own keyboard writes into a field. The field keeps what was typed lately, so
 * that an input method can still correct it; the difference is then made on the computer.
 */
export class RemoteImeBridge {
  #committed = ''
  #composing = false
  /** What is left of a composition that was cut off goes nowhere. */
  #ignoring = false
  readonly #ended = new AbortController()

  constructor(
    private readonly field: HTMLTextAreaElement,
    private readonly options: Options,
  ) {
    const { signal } = this.#ended
    field.addEventListener('beforeinput', this.#beforeInput, { signal })
    field.addEventListener('input', (event) => this.#input(event as InputEvent), { signal })
    field.addEventListener('compositionstart', this.#startComposing, { signal })
    field.addEventListener('compositionend', this.#endComposing, { signal })
    field.addEventListener('keydown', this.#keyDown, { signal })
    field.addEventListener('blur', this.reset, { signal })
    onRemoteFieldReset(field, this.reset, signal)
    onRemoteFieldFinish(field, this.#finish, signal)
    this.#restore()
  }

  reset = () => {
    if (this.#composing) this.#ignoring = true
    this.#setComposing(false)
    this.#committed = ''
    this.#restore()
  }

  readonly #finish = () => {
    if (this.#composing) this.#commit()
    this.reset()
  }

  dispose() {
    this.#ended.abort()
    this.field.value = ''
  }

  #restore() {
    const { field } = this
    const text = zeroWidthSpace + this.#committed
    // A keyboard forgets the word that it is at whenever the text or the caret is set.
    if (field.value !== text) field.value = text
    if (field.selectionStart !== text.length || field.selectionEnd !== text.length) {
      field.setSelectionRange(text.length, text.length)
    }
  }

  #setComposing(composing: boolean) {
    if (composing === this.#composing) return
    this.#composing = composing
    this.options.onComposing(composing)
  }

  #commit() {
    if (!this.options.enabled()) return this.reset()
    const value = this.field.value.replace(zeroWidthSpace, '')
    if (!value.includes('\0') && value !== this.#committed) {
      this.#sendDifference(value)
      this.#committed = value.length <= remoteDesktopLimits.textChars ? value : ''
    }
    this.#restore()
  }

  #sendDifference(value: string) {
    let added = value.slice(this.#committed.length)
    if (!value.startsWith(this.#committed)) {
      const before = splitGraphemes(this.#committed)
      const after = splitGraphemes(value)
      const changed = before.findIndex((character, at) => character !== after[at])
      const kept = changed < 0 ? before.length : changed
      for (const _ of before.slice(kept)) this.#press([{ code: 'Backspace' }])
      added = after.slice(kept).join('')
    }
    for (const text of splitRemoteText(added)) this.options.send({ type: 'text', text })
  }

  #press(chords: readonly Chord[]) {
    for (const input of chords.flatMap(chordInputs)) this.options.send(input)
  }

  readonly #beforeInput = (event: InputEvent) => {
    const { inputType } = event
    if (!this.options.enabled()) {
      event.preventDefault()
      return this.reset()
    }
    if (this.#composing || isComposition(event)) return
    this.#ignoring = false
    if (this.#deletesTyped(inputType)) return
    const keys = event.cancelable && editingKeys(inputType, this.options.platform())
    if (!keys) return
    event.preventDefault()
    this.#press(keys)
    this.reset()
  }

  /** Keyboards whose changes can't be prevented are heard here, after the fact. */
  #input(event: InputEvent) {
    const { inputType } = event
    if (!this.options.enabled()) return this.reset()
    if (this.#ignoring) {
      if (isComposition(event)) return this.#restore()
      this.#ignoring = false
    }
    if (event.isComposing) this.#setComposing(true)
    if (this.#composing) return
    const keys = !this.#deletesTyped(inputType) && editingKeys(inputType, this.options.platform())
    if (!keys) return this.#commit()
    this.#press(keys)
    this.reset()
  }

  /** The field then shows by itself what is to go on the computer. Nothing ever stands behind its caret. */
  #deletesTyped(inputType: string) {
    return this.#committed !== '' && inputType.startsWith('delete') && !inputType.endsWith('Forward')
  }

  readonly #startComposing = () => {
    this.#ignoring = false
    this.#setComposing(true)
  }

  readonly #endComposing = () => {
    if (this.#ignoring) return this.#restore()
    this.#setComposing(false)
    this.#commit()
  }

  readonly #keyDown = (event: KeyboardEvent) => {
    if (this.#composing || event.isComposing || event.keyCode === unknownKeyCode) return
    if (!this.options.enabled()) return
    const code = event.code || event.key
    if (!isForComputer(event, code)) return
    event.preventDefault()
    event.stopPropagation()
    const held = [
      event.ctrlKey && 'ControlLeft',
      event.altKey && 'AltLeft',
      event.shiftKey && 'ShiftLeft',
      event.metaKey && 'MetaLeft',
    ]
    this.#press([{ code, modifiers: held.filter((modifier) => modifier !== false) }])
    this.reset()
  }
}

const isComposition = ({ isComposing, inputType }: InputEvent) =>
  isComposing || inputType.includes('Composition')

/** All other keys write into the field, which is then told as text. */
function isForComputer(event: KeyboardEvent, code: string) {
  const isCommand = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph')
  const isPaste = isCommand && code === 'KeyV' && !event.altKey
  if (isPaste || modifierPattern.test(code) || !isAllowedKeyCode(code)) return false
  return isCommand || navigationKeyPattern.test(code) || editedKeys.includes(code)
}

import {
  getComposerSelection,
  getComposerText,
  leaveCaret,
  regainCaret,
  setComposerCaret,
} from '#composer/composerText.ts'
import { isLineBreak } from '#composer/useLineBreak.ts'
import { composingKeyCode } from '#ui/composingKey.ts'
import { stepInto, stepOut } from './arrowSteps.ts'
import { blockText, withBlockText } from './blockText.ts'
import type { CloudDocBlock } from './cloudDoc.ts'
import type { DocEditing } from './DocEditing.ts'
import { drawLine, removeOutdated } from './drawLine.ts'
import { changeBetween, placeAfter } from './textChange.ts'

interface Field {
  element: HTMLElement
  block: CloudDocBlock
  /** What it held when its text was last taken over, or drawn. */
  held: string
}

/** A key that is held down repeats itself at least so often. */
const repeatMs = 200

/**
 * The fields of a document. While somebody writes in one it belongs to the browser: it is drawn anew only when its
 * text differs from the block's, and then the caret stays where it was.
 */
export class DocFields {
  readonly #fields = new Map<string, Field>()
  #page: HTMLElement | undefined
  /** Gets the caret as soon as it is there. */
  #next: string | undefined
  #isComposing = false
  #withShift = false
  #lastDeletion = 0

  constructor(private readonly editing: DocEditing) {}

  /** Takes over what is written anywhere in the element; the answer ends that. */
  listen = (root: HTMLElement) => {
    this.#page = root
    const ended = new AbortController()
    const { signal } = ended
    const on = <Name extends keyof HTMLElementEventMap>(
      name: Name,
      heard: (field: Field, event: HTMLElementEventMap[Name]) => void,
    ) => {
      const listener = (event: HTMLElementEventMap[Name]) => {
        const field = this.#fieldOf(event.target)
        if (field) heard(field, event)
      }
      root.addEventListener(name, listener, { signal })
    }
    on('focusin', ({ block, element }) => {
      regainCaret(element)
      this.editing.here(block.id)
    })
    on('focusout', this.#left)
    on('compositionstart', () => {
      this.#isComposing = true
    })
    on('compositionend', (field) => {
      this.#isComposing = false
      this.#typed(field)
      this.#draw(field)
    })
    on('input', (field) => {
      removeOutdated(field.element)
      this.#typed(field)
    })
    on('keydown', this.#pressed)
    on('beforeinput', this.#writing)
    return () => ended.abort()
  }

  /** Shows a block in its element. */
  show = (element: HTMLElement, block: CloudDocBlock) => {
    const field = { held: '', ...this.#fields.get(block.id), element, block }
    this.#fields.set(block.id, field)
    this.#draw(field)
    if (this.#next === block.id) this.#focus(block.id)
  }

  remove = (id: string) => {
    this.#fields.delete(id)
  }

  addParagraph = (after?: string) => {
    this.#next = this.editing.addParagraph(after)
  }

  #fieldOf(target: EventTarget | null) {
    const id = target instanceof HTMLElement && target.dataset.block
    return id ? this.#fields.get(id) : undefined
  }

  #draw(field: Field) {
    const { block, element } = field
    const isFocused = element === document.activeElement
    if (isFocused && this.#isComposing) return
    const text = blockText(block)
    const before = getComposerText(element)
    field.held = text
    if (isFocused && before === text) return
    const caret = isFocused ? getComposerSelection(element).start : 0
    drawLine(element, block)
    if (isFocused) setComposerCaret(element, placeAfter(caret, changeBetween(before, text)))
  }

  #focus(id: string) {
    const element = this.#fields.get(id)?.element
    if (!element) return
    this.#next = undefined
    element.focus()
    setComposerCaret(element, getComposerText(element).length)
  }

  readonly #typed = (field: Field) => {
    const before = field.held
    field.held = getComposerText(field.element)
    this.editing.type(field.block.id, before, field.held, this.#isComposing ? 'later' : 'soon')
  }

  readonly #left = (field: Field) => {
    leaveCaret(field.element)
    if (this.#isComposing) {
      this.#isComposing = false
      this.#typed(field)
    }
    this.editing.left()
    this.#draw(field)
  }

  readonly #pressed = (field: Field, event: KeyboardEvent) => {
    this.#withShift = event.shiftKey
    if (event.keyCode === composingKeyCode) return
    if (event.key === 'Backspace') this.#deleting(field, event)
    else this.#moving(field, event)
  }

  /** The arrows go through the whole document, as if its fields were one. */
  #moving({ element }: Field, event: KeyboardEvent) {
    const step = stepOut(element, event)
    if (!step) return
    const fields = [...this.#page!.querySelectorAll<HTMLElement>('[data-block]')]
    const next = fields[fields.indexOf(element) + step]
    if (!next) return
    event.preventDefault()
    stepInto(next, step, event.key)
  }

  readonly #writing = (field: Field, event: InputEvent) => {
    if (event.inputType === 'deleteContentBackward') this.#deleting(field, event)
    if (!isLineBreak(event) || event.isComposing) return
    event.preventDefault()
    if (this.#withShift || field.block.kind === 'codeBlock') this.#breakLine(field)
    else this.addParagraph(field.block.id)
  }

  /** The browser would put in two breaks at the end of a text, for one alone doesn't show. */
  #breakLine(field: Field) {
    const { block, element, held } = field
    const text = getComposerText(element)
    const { start, end } = getComposerSelection(element)
    field.held = `${text.slice(0, start)}\n${text.slice(end)}`
    drawLine(element, withBlockText(block, field.held))
    setComposerCaret(element, start + 1)
    this.editing.type(block.id, held, field.held, 'soon')
  }

  /** Backspace in an empty block deletes it, but not while the key that has emptied it is still held. */
  #deleting({ block, element }: Field, event: KeyboardEvent | InputEvent) {
    const isRepeated = event instanceof KeyboardEvent && event.repeat
    const isHeld = isRepeated || event.timeStamp - this.#lastDeletion < repeatMs
    this.#lastDeletion = event.timeStamp
    if (this.#isComposing || getComposerText(element) !== '') return
    event.preventDefault()
    if (isHeld) return
    const before = this.editing.before(block.id)
    if (before) this.#focus(before)
    this.editing.deleteBlock(block.id)
  }
}

import {
  type ClipboardEvent,
  type FormEvent,
  type KeyboardEvent,
  type RefObject,
  useEffect,
  useEffectEvent,
  useRef,
} from 'react'
import { useTr } from '#i18n/locale.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import styles from './BrowserDirectSurface.module.css'
import type { BrowserInputTarget } from './browserFrame.ts'
import { type EditInput, type PageKey, pageKeys } from './browserInput.ts'

interface Props {
  targets: readonly BrowserInputTarget[]
  /** The fields by the ids of their targets. */
  fields: RefObject<Map<string, HTMLInputElement>>
  onEdit: (edit: EditInput) => void
}

const plainKinds = new Set(['password', 'email', 'tel', 'url', 'search'])

/** What keyboards of phones tell instead of a key. */
const keyOfChange = (inputType: string): PageKey | undefined => {
  if (inputType === 'deleteContentForward') return 'Delete'
  if (inputType.startsWith('delete')) return 'Backspace'
  return inputType === 'insertLineBreak' || inputType === 'insertParagraph' ? 'Enter' : undefined
}

/** Invisible fields over those of the page: they bring up the keyboard and hand on what is typed, keeping nothing. */
export function PageFields({ targets, fields, onEdit }: Props) {
  const tr = useTr()
  /** A text just composed may be told a second time. */
  const composed = useRef('')
  /** The target for which a word is being composed. */
  const composing = useRef<string>(undefined)

  const press = (targetId: string, event: KeyboardEvent) => {
    const key = pageKeys.find((key) => key === event.key)
    composed.current = ''
    if (!key || isComposingKey(event.nativeEvent)) return
    event.preventDefault()
    onEdit({ type: 'edit', targetId, action: 'key', key })
  }
  const type = (targetId: string, { currentTarget, nativeEvent }: FormEvent<HTMLInputElement>) => {
    const { isComposing, inputType = '', data } = nativeEvent as InputEvent
    if (isComposing) return
    const text = data ?? currentTarget.value
    const key = keyOfChange(inputType)
    const isRepeated = composed.current !== '' && text === composed.current
    composed.current = ''
    currentTarget.value = ''
    if (key) onEdit({ type: 'edit', targetId, action: 'key', key })
    else if (text && !isRepeated) onEdit({ type: 'edit', targetId, action: 'insert', text })
  }
  const compose = (field: HTMLInputElement, text: string) => {
    const targetId = composing.current
    composing.current = undefined
    field.value = ''
    if (!targetId) return
    composed.current = text
    if (text) onEdit({ type: 'edit', targetId, action: 'insert', text })
  }
  /** The field over it has one line only. */
  const pasteLines = (targetId: string, event: ClipboardEvent) => {
    event.preventDefault()
    const text = event.clipboardData.getData('text/plain').replace(/\r\n?/g, '\n')
    if (text) onEdit({ type: 'edit', targetId, action: 'insert', text })
  }
  const finishComposing = useEffectEvent(() => {
    const field = composing.current && fields.current.get(composing.current)
    if (field) compose(field, field.value)
  })
  // Keyboards finish a word only after whatever was pressed has happened.
  useEffect(() => {
    const press = () => finishComposing()
    document.addEventListener('pointerdown', press, true)
    return () => document.removeEventListener('pointerdown', press, true)
  }, [])
  return targets.map(({ id, kind, x, y, width, height }) => (
    <input
      key={id}
      ref={(field) => {
        if (field) fields.current.set(id, field)
        return () => void fields.current.delete(id)
      }}
      type={plainKinds.has(kind) ? kind : 'text'}
      inputMode={kind === 'number' ? 'decimal' : undefined}
      aria-label={tr('网页输入')}
      autoComplete="off"
      autoCorrect="off"
      autoCapitalize="none"
      spellCheck={false}
      className={styles.field}
      style={{
        left: `${x * 100}%`,
        top: `${y * 100}%`,
        width: `${width * 100}%`,
        height: `${height * 100}%`,
      }}
      // Before a dialog around it takes Escape and Tab for itself.
      onKeyDownCapture={(event) => press(id, event)}
      onInput={(event) => type(id, event)}
      onPaste={kind === 'multiline' ? (event) => pasteLines(id, event) : undefined}
      onCompositionStart={() => {
        composing.current = id
      }}
      onCompositionEnd={({ currentTarget, data }) => compose(currentTarget, data)}
      onBlur={({ currentTarget }) => {
        currentTarget.value = ''
      }}
    />
  ))
}

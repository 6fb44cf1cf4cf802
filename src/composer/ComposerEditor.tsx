import { type DOMAttributes, type RefObject, useEffect, useEffectEvent, useLayoutEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isAndroid } from '#platform/native.ts'
import styles from './ComposerEditor.module.css'
import {
  type ComposerField,
  getComposerText,
  leaveCaret,
  regainCaret,
  setComposerCaret,
  writeOn,
} from './composerText.ts'
import { copyWithoutPaperclip, keepPaperclip } from './paperclip.ts'

type Handlers = Pick<
  DOMAttributes<HTMLElement>,
  'onKeyDown' | 'onPaste' | 'onFocus' | 'onCompositionStart' | 'onCompositionEnd'
>

export interface ComposerEditorProps extends Handlers {
  inputRef: RefObject<ComposerField | null>
  /** The draft; whoever shows the editor owns it. */
  value: string
  placeholder: string
  /** What the field is called, if the placeholder doesn't say it. */
  label?: string
  disabled?: boolean
  /** Something goes along with the text. */
  attached?: boolean
  /** "send" when the Enter key sends. */
  enterKeyHint: 'send' | 'enter'
  /** After every edit. */
  onDraft: (field: ComposerField) => void
  /** After every change of the selection. */
  onSelect?: (field: ComposerField) => void
}

/** The field that messages are typed into. Whoever was writing when it was disabled has the focus again afterwards. */
export function ComposerEditor(props: ComposerEditorProps) {
  const { disabled, inputRef } = props
  useLayoutEffect(() => {
    const field = inputRef.current
    if (!disabled || !field || document.activeElement !== field) return
    leaveCaret(field)
    return () => {
      if (document.activeElement === document.body) writeOn(field)
    }
  }, [disabled, inputRef])
  return isAndroid ? <EditableBlock {...props} /> : <TextArea {...props} />
}

function TextArea({ inputRef, attached, label, onDraft, onSelect, ...rest }: ComposerEditorProps) {
  return (
    <textarea
      {...rest}
      ref={inputRef as RefObject<HTMLTextAreaElement | null>}
      rows={1}
      aria-label={label ?? rest.placeholder}
      className={styles.field}
      onChange={(event) => onDraft(event.currentTarget)}
      onSelect={(event) => onSelect?.(event.currentTarget)}
      onBlur={(event) => leaveCaret(event.currentTarget)}
    />
  )
}

/** Android's keyboards work better with an editable element than with a text area. */
export function EditableBlock(props: ComposerEditorProps) {
  const {
    inputRef,
    value,
    placeholder,
    label,
    disabled,
    attached,
    enterKeyHint,
    onDraft,
    onSelect,
    ...handlers
  } = props
  const tr = useTr()
  const hasPaperclip = Boolean(attached) && enterKeyHint === 'send'
  const keepInStep = (field: ComposerField) => keepPaperclip(field, hasPaperclip, tr('附件'))
  useLayoutEffect(() => {
    const field = inputRef.current
    if (!field) return
    const isInStep = getComposerText(field) === value
    if (!isInStep) field.textContent = value
    keepInStep(field)
    if (!isInStep && document.activeElement === field) setComposerCaret(field, value.length)
  })

  const selected = useEffectEvent(() => {
    const field = inputRef.current
    if (field && document.activeElement === field) onSelect?.(field)
  })
  useEffect(() => {
    const listener = () => selected()
    document.addEventListener('selectionchange', listener)
    return () => document.removeEventListener('selectionchange', listener)
  }, [])

  return (
    // biome-ignore lint/a11y/useSemanticElements: this stands in for a text area
    <div
      {...handlers}
      ref={inputRef as RefObject<HTMLDivElement | null>}
      role="textbox"
      aria-multiline="true"
      aria-label={label ?? placeholder}
      aria-disabled={disabled || undefined}
      tabIndex={disabled ? -1 : 0}
      contentEditable={disabled ? false : 'plaintext-only'}
      suppressContentEditableWarning
      enterKeyHint={enterKeyHint}
      data-placeholder={placeholder}
      // An emptied element keeps a lone line break.
      data-empty={(!hasPaperclip && (value === '' || value === '\n')) || undefined}
      className={styles.field}
      onFocus={(event) => {
        regainCaret(event.currentTarget)
        handlers.onFocus?.(event)
      }}
      onInput={(event) => {
        keepInStep(event.currentTarget)
        onDraft(event.currentTarget)
      }}
      onBlur={(event) => leaveCaret(event.currentTarget)}
      onCopy={(event) => copyWithoutPaperclip(event.nativeEvent, event.currentTarget)}
      onCut={(event) => copyWithoutPaperclip(event.nativeEvent, event.currentTarget)}
    />
  )
}

/*
 * Shows a title field and a text area for a draft that the caller owns. An edit goes up through
 * onChange as a change of that one field, and is seen once the caller passes the new draft down.
 * Both limits feed only the counters here; neither shortens what is typed.
 */
import { useRef } from 'react'
import { writeOn } from '#composer/composerText.ts'
import { useTr } from '#i18n/locale.ts'
import { limitCounter } from '#shared/text/codePoints.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { countNote } from '#ui/kit/countNote.ts'
import { TextArea, TextField } from '#ui/kit/TextField.tsx'
import type { Written } from './sendOnce.ts'

interface Props {
  draft: Written
  titleLimit: number
  bodyLimit: number
  titlePlaceholder?: string
  bodyPlaceholder?: string
  readOnly: boolean
  onChange: (changes: Partial<Written>) => void
  /** Enter in the title; without it that leads on to the text. */
  onSend?: () => void
}

/** Title and text of something that others will read. */
export function PaperFields(props: Props) {
  const { bodyLimit, bodyPlaceholder, draft, onChange, onSend, readOnly, titleLimit, titlePlaceholder } =
    props
  const tr = useTr()
  const text = useRef<HTMLTextAreaElement>(null)
  // The ref is read when Enter is pressed, not while rendering, because it is still null during
  // the first render.
  const leaveTitle = onSend ?? (() => writeOn(text.current))
  return (
    <>
      <TextField
        label={tr('标题')}
        value={draft.title}
        onChange={(title) => onChange({ title })}
        placeholder={titlePlaceholder}
        readOnly={readOnly}
        autoComplete="off"
        {...countNote(limitCounter(draft.title, titleLimit))}
        onKeyDown={(event) => {
          // Enter may only confirm a candidate of an input method, such as for pinyin, and must
          // not leave the title then.
          const isComposing = isComposingKey(event.nativeEvent)
          if (event.key === 'Enter' && !isComposing) leaveTitle()
        }}
      />
      <TextArea
        ref={text}
        label={tr('正文')}
        rows={8}
        value={draft.body}
        onChange={(body) => onChange({ body })}
        placeholder={bodyPlaceholder}
        readOnly={readOnly}
        {...countNote(limitCounter(draft.body, bodyLimit))}
      />
    </>
  )
}

import { useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { limitCounter } from '#shared/text/codePoints.ts'
import { isComposingKey } from '#ui/composingKey.ts'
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

/** Says how much of a limit is used, in the manner of an error once it is too much. */
function counter(text: string, limit: number) {
  const { max, over, used } = limitCounter(text, limit)
  return { [over ? 'error' : 'hint']: `${used}/${max}` }
}

/** Title and text of something that others will read. */
export function PaperFields(props: Props) {
  const { bodyLimit, bodyPlaceholder, draft, onChange, onSend, readOnly, titleLimit, titlePlaceholder } =
    props
  const tr = useTr()
  const text = useRef<HTMLTextAreaElement>(null)
  const leaveTitle = onSend ?? (() => text.current?.focus())
  return (
    <>
      <TextField
        label={tr('标题')}
        value={draft.title}
        onChange={(title) => onChange({ title })}
        placeholder={titlePlaceholder}
        readOnly={readOnly}
        autoComplete="off"
        {...counter(draft.title, titleLimit)}
        onKeyDown={(event) => {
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
        {...counter(draft.body, bodyLimit)}
      />
    </>
  )
}

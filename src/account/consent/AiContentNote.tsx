/*
 * Shows the AI label in full where its line has room and in a shorter form elsewhere. A layout
 * effect measures before the browser paints, and a ResizeObserver repeats the choice when the box
 * or the text changes size.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { aiGeneratedLabel, shortAiChatNotice } from '#shared/text/aiLabels.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import './aiContentNote.css'

/** Says that AI wrote what stands above; in a narrow place in fewer words. */
export function AiContentNote() {
  const full = useTr()(aiGeneratedLabel)
  // A new language changes the key and remounts the note, so no width measured for the old text
  // survives.
  return <FittingNote key={full} full={full} short={shortAiChatNotice(full)} />
}

function FittingNote({ full, short }: { full: string; short: string }) {
  const note = useRef<HTMLDivElement>(null)
  const text = useRef<HTMLSpanElement>(null)
  const fullWidth = useRef(0)
  const [shortened, setShortened] = useState(false)
  const single = full === short

  useLayoutEffect(() => {
    const box = note.current
    const words = text.current
    if (single || !box || !words) return
    const choose = () => {
      // The full width can be measured only while the full text is drawn; once shortened, the
      // remembered value decides when to switch back.
      if (!shortened) fullWidth.current = words.getBoundingClientRect().width
      // A zero width means there is no layout yet, so the last choice stays. The half pixel
      // absorbs rounding: 199.6 of room still holds 200.
      if (fullWidth.current > 0 && box.clientWidth > 0) setShortened(roomFor(box) + 0.5 < fullWidth.current)
    }
    choose()
    const sizes = globalThis.ResizeObserver && new ResizeObserver(choose)
    sizes?.observe(box)
    sizes?.observe(words)
    return () => sizes?.disconnect()
  }, [single, shortened])

  return (
    <div ref={note} role="note" aria-label={full} className="composer-aigc">
      <Icon name="sparkles" size={18} />
      <span
        ref={text}
        className={`composer-aigc-text${shortened ? ' composer-aigc-short' : ''}`}
        data-wrap={single || undefined}
      >
        {shortened ? short : full}
      </span>
    </div>
  )
}

/** What the note has left for its text, beside icon, gap and padding. */
function roomFor(note: HTMLElement) {
  const { paddingLeft, paddingRight, columnGap } = getComputedStyle(note)
  const icon = note.querySelector('svg')?.getBoundingClientRect().width ?? 0
  const taken = [paddingLeft, paddingRight, columnGap].map((size) => Number.parseFloat(size) || 0)
  return taken.reduce((room, size) => room - size, note.clientWidth - icon)
}

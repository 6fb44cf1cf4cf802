import { useState } from 'react'

/** What is searched in a list: the text of its field, and of that what counts already. */
export function useSearchBox() {
  const [query, setQuery] = useState('')
  const [applied, setApplied] = useState('')
  return {
    /** For a `SearchField`. */
    inputProps: { value: query, onChange: setQuery, onApply: setApplied },
    applied: applied.trim(),
    searching: applied.trim() !== '',
    clear() {
      setQuery('')
      setApplied('')
    },
  }
}

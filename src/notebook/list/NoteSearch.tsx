import { type KeyboardEvent, useEffect, useState } from 'react'
import { currentLocale } from '#i18n/locale.ts'
import { betweenKeys } from '#ui/keyboard/betweenKeys.ts'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useStore } from '#ui/useStore.ts'
import { useNotebookTr } from '../notebookTr.ts'
import { isFiltered } from '../open/ListChoice.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import { resultList } from './noteLists.ts'

interface Typed {
  text: string
  /** Half a word of an input method is shown, but not searched. */
  isWhole: boolean
  /** What was searched then: once that is something else, this counts no longer. */
  over: string
}

/** Finds notes while somebody types; Enter opens the first of them. */
export function NoteSearch({ desk }: { desk: NotebookDesk }) {
  const tr = useNotebookTr()
  const query = useStore(desk, ({ list }) => list.query)
  /** What the list doesn't follow yet: the letter comes first. */
  const [last, setTyped] = useState<Typed>()
  const typed = last?.over === query ? last : undefined
  useEffect(() => {
    if (typed?.isWhole) return betweenKeys(() => search(typed.text))
  }, [typed])

  function search(text: string) {
    setTyped(undefined)
    desk.choose({ query: text })
  }

  function onKey(event: KeyboardEvent<HTMLInputElement>) {
    if (event.key === 'Escape') {
      event.preventDefault()
      event.currentTarget.blur()
      search('')
    }
    const list = { ...desk.snapshot().list, query: event.currentTarget.value }
    if (event.key !== 'Enter' || !isFiltered(list)) return
    const [first] = resultList(desk.notebook.snapshot().notes, list, currentLocale() === 'en')
    if (first) desk.openNote(first)
  }

  return (
    <SearchField
      label={tr('搜索笔记')}
      placeholder={tr('搜索标题、正文或 #标签')}
      value={typed?.text ?? query}
      onChange={(text) => setTyped({ text, isWhole: false, over: query })}
      onApply={(text) => setTyped({ text, isWhole: true, over: query })}
      onKey={onKey}
    />
  )
}

import { type KeyboardEvent, useState } from 'react'
import { currentLocale } from '#i18n/locale.ts'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useStore } from '#ui/useStore.ts'
import { useNotebookTr } from '../notebookTr.ts'
import { isFiltered } from '../open/ListChoice.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import { resultList } from './noteLists.ts'

/** Finds notes while somebody types; Enter opens the first of them. */
export function NoteSearch({ desk }: { desk: NotebookDesk }) {
  const tr = useNotebookTr()
  const query = useStore(desk, ({ list }) => list.query)
  /** Half a word of an input method: it is shown, but not searched. */
  const [halfWord, setHalfWord] = useState<string>()

  function search(text: string) {
    setHalfWord(undefined)
    desk.choose({ query: text })
  }

  function onKey(event: KeyboardEvent<HTMLInputElement>) {
    if (event.key === 'Escape') {
      event.preventDefault()
      event.currentTarget.blur()
      search('')
    }
    const { list } = desk.snapshot()
    if (event.key !== 'Enter' || !isFiltered(list)) return
    const [first] = resultList(desk.notebook.snapshot().notes, list, currentLocale() === 'en')
    if (first) desk.openNote(first)
  }

  return (
    <SearchField
      label={tr('搜索笔记')}
      placeholder={tr('搜索标题、正文或 #标签')}
      value={halfWord ?? query}
      onChange={setHalfWord}
      onApply={search}
      onKey={onKey}
    />
  )
}

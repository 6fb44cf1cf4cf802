/*
 * Listens on the whole document for two shortcuts while its pane is active, and stops when the
 * pane no longer is or the hook's inputs change. The pressed key picks the action.
 */
import { type RefObject, useContext, useEffect } from 'react'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { showToast } from '#ui/layers/toast.ts'
import { notebookTr } from '../notebookTr.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'

/** Ctrl or ⌘ with K goes to the search, with S it stores the open note at once. */
export function useNotebookKeys(desk: NotebookDesk, screen: RefObject<HTMLElement | null>) {
  const isShown = useContext(PaneActiveContext)
  useEffect(() => {
    if (!isShown) return
    function search() {
      desk.showList()
      // The list may be drawn only after showList returns, so its field is looked up a frame
      // later.
      requestAnimationFrame(() => screen.current?.querySelector<HTMLElement>('[type="search"]')?.focus())
    }
    async function store() {
      const note = desk.pages.snapshot().open.at(-1)
      if (note && (await note.store({ keepsFormer: true }))) showToast(notebookTr('已保存'))
    }
    const pressed = (event: KeyboardEvent) => {
      if (!(event.ctrlKey || event.metaKey) || event.altKey || event.shiftKey) return
      // Lower case makes the shortcuts work with Caps Lock on, too.
      const action = { k: search, s: store }[event.key.toLowerCase()]
      if (!action) return
      event.preventDefault()
      void action()
    }
    document.addEventListener('keydown', pressed)
    return () => document.removeEventListener('keydown', pressed)
  }, [desk, screen, isShown])
}

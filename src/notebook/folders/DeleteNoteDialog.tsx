/*
 * Renders nothing itself: once mounted, it opens the shared confirm dialog, and a yes there has
 * the desk remove the note. Without a note given, the last of the open pages supplies the one to
 * name. An abort signal ties the dialog to the life of the component.
 */
import { useEffect, useEffectEvent } from 'react'
import { useLocale } from '#i18n/locale.ts'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { useNotebookTr } from '../notebookTr.ts'
import { noteDateLabel } from '../notes/dates.ts'
import type { NotebookNote } from '../notes/note.ts'
import { noteTitle } from '../notes/texts.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import { useCloseOnceGone } from './useCloseOnceGone.ts'
import { usePageOf } from './usePageOf.ts'

interface Props {
  desk: NotebookDesk
  note: NotebookNote | undefined
  close: Close
}

/** Asks before a note goes from all devices. */
export function DeleteNoteDialog({ desk, note, close }: Props) {
  const tr = useNotebookTr()
  const isEnglish = useLocale() === 'en'
  const page = usePageOf(desk, note)
  const openId = useStore(desk.pages, ({ open }) => open.at(-1)?.id)
  const stored = useStore(desk.notebook, ({ notes }) => notes.find(({ id }) => id === (note?.id ?? openId)))
  useCloseOnceGone(close, !stored)
  // As an effect event this reads the current page and note without making them dependencies, so a
  // change in the store doesn't open the question a second time.
  const ask = useEffectEvent(async (until: AbortSignal) => {
    // Only its date tells a locked note from the others.
    const title = page
      ? noteTitle(page, tr('无标题笔记'))
      : `${tr('已加密笔记')} · ${noteDateLabel(stored?.updated ?? 0, isEnglish, Date.now())}`
    await confirmDialog({
      title: tr('删除这篇笔记？'),
      message: `${tr('「', '"')}${title}${tr('」将从所有同步设备中移除，此操作无法撤销。')}`,
      confirmText: tr('删除笔记'),
      danger: true,
      until,
      // What went wrong is told by the desk.
      act: async () => ((await desk.remove(note)) ? undefined : ''),
    })
    // Both answers end here, as the result isn't looked at. After an abort the effect has already
    // been cleaned up, and close is left alone.
    if (!until.aborted) close()
  })
  useEffect(() => {
    const life = new AbortController()
    void ask(life.signal)
    return () => life.abort()
  }, [])
  return null
}

import { useEffect } from 'react'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import { notebookTr } from '../notebookTr.ts'
import type { NotebookSheetsProps } from '../screen/places.ts'

export function NotebookSheets({ desk }: NotebookSheetsProps) {
  const sheet = useStore(desk, ({ sheet }) => sheet)
  const confirm = useConfirm()
  useEffect(() => {
    if (sheet?.kind !== 'delete') return
    void confirm({
      title: notebookTr('删除这篇笔记？'),
      message: '',
      confirmText: notebookTr('删除笔记'),
      danger: true,
    }).then((yes) => {
      desk.closeSheet()
      if (yes) void desk.remove(sheet.note)
    })
  }, [sheet])
  return null
}

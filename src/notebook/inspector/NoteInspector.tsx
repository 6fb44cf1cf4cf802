import { Row } from '#ui/kit/Row.tsx'
import { useNotebookTr } from '../notebookTr.ts'
import { NoteLockSettings } from '../screen/NoteLockSettings.tsx'
import type { NoteInspectorProps } from '../screen/places.ts'

export function NoteInspector({ desk, note, tab, onTab, onClose }: NoteInspectorProps) {
  const tr = useNotebookTr()
  if (tab === 'lock') return <NoteLockSettings note={note} />
  function remove() {
    onClose()
    void desk.askToRemove(undefined)
  }
  return (
    <>
      <Row icon="lock" title={tr('加密加锁', 'Encrypt')} onClick={() => onTab('lock')} />
      <Row icon="trash" title={tr('删除笔记')} danger onClick={remove} />
    </>
  )
}

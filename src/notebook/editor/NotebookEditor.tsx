import { useEffect, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { subscribeKeyboardState } from '#ui/keyboard.ts'
import { useStore } from '#ui/useStore.ts'
import { useNotebookTr } from '../notebookTr.ts'
import { FormatBar } from './bar/FormatBar.tsx'
import type { NotebookEditorProps } from './editorProps.ts'
import { OfferMenu } from './menus/OfferMenu.tsx'
import styles from './NotebookEditor.module.css'
import { NoteEditing } from './NoteEditing.ts'
import { NotePicture } from './views/NotePicture.tsx'

/** Writes the text of a note. It has the height of the text; the page around it scrolls. */
export function NotebookEditor({ ref, barPlace, ...given }: NotebookEditorProps) {
  const tr = useNotebookTr()
  const [editing] = useState(() => new NoteEditing(given))
  const { isEmpty, menu, pictures } = useStore(editing)
  const place = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => editing.use(given))
  useLayoutEffect(() => editing.mount(place.current!), [editing])
  useEffect(() => {
    const stop = subscribeKeyboardState(({ open }) => open && editing.showCaret())
    return () => void stop()
  }, [editing])
  useImperativeHandle(ref, () => editing, [editing])

  const { disabled = false, uploadingImage = false } = given
  const bar = <FormatBar editing={editing} disabled={disabled} uploadingImage={uploadingImage} />
  return (
    // biome-ignore lint/a11y: the text below takes keys and has the role; this is the blank paper around it
    <div
      className={styles.editor}
      onClick={({ target, currentTarget }) => target === currentTarget && editing.focusEnd()}
    >
      {isEmpty && (
        <p className={styles.placeholder} aria-hidden="true">
          {tr('开始写作… 输入 / 插入模块，输入 [[ 关联其他笔记')}
        </p>
      )}
      <div ref={place} className={styles.text} />
      {pictures.map((picture) =>
        createPortal(
          <NotePicture picture={picture} load={editing.loadPicture} />,
          picture.place,
          picture.key,
        ),
      )}
      {menu && <OfferMenu menu={menu} editing={editing} bar={barPlace?.firstElementChild ?? null} />}
      {barPlace && createPortal(bar, barPlace)}
    </div>
  )
}

/*
 * A form in which an open list is written as plain text. Each change goes to `typeList`, which
 * keeps the new lines without sending them; submitting closes the list and so sends them, and the
 * other button first puts the list back as it was when opened.
 */
import { useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextArea } from '#ui/kit/TextField.tsx'
import { useFocusMeanwhile } from '../shared/useFocusMeanwhile.ts'
import type { DocEditing } from './DocEditing.ts'
import styles from './ListBar.module.css'

/** How many letters a line of the field holds, about. */
const lineLength = 24

/** The lines of a list, at the bottom of the page. */
export function ListBar({ editing, text }: { text: string; editing: DocEditing }) {
  const tr = useTr()
  const bar = useRef<HTMLFormElement>(null)
  useFocusMeanwhile(bar)
  // The height follows the length: 60 letters give ceil(60 / 24) = 3 rows, held between 2 and 6.
  return (
    <form
      ref={bar}
      className={styles.bar}
      onSubmit={(event) => {
        event.preventDefault()
        editing.closeList()
      }}
    >
      <TextArea
        label={tr('列表')}
        labelHidden
        placeholder={tr('输入内容…')}
        rows={Math.min(6, Math.max(2, Math.ceil(text.length / lineLength)))}
        value={text}
        onChange={editing.typeList}
      />
      <div className={styles.buttons}>
        <Button size="tall" onClick={editing.dropList}>
          {tr('取消')}
        </Button>
        <Button type="submit" size="tall" kind="primary">
          {tr('确定')}
        </Button>
      </div>
    </form>
  )
}

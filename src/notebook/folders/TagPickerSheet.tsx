/*
 * Edits the tags of the open note, either by typing or by tapping chips of tags that the notebook
 * has already. Each change hands the desk a whole new list, and the chips follow once the note's
 * draft has it. What is being typed also narrows the tags on offer.
 */
import { useState } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { useNotebookTr } from '../notebookTr.ts'
import { isSourceTag, tagCounts, userTags } from '../notes/folders.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import { FieldWithButton } from './FieldWithButton.tsx'
import styles from './sheets.module.css'
import { useCloseOnceGone } from './useCloseOnceGone.ts'
import { usePageOf } from './usePageOf.ts'

/** The tags in what somebody typed, parted by commas. */
const typedTags = (text: string) =>
  text
    .split(/[,，]/)
    .map((piece) => piece.trim().replace(/^#+/, '').trim())
    .filter(Boolean)

/** Gives the open note tags, new ones or such as others have. */
export function TagPickerSheet({ desk, close }: { desk: NotebookDesk; close: Close }) {
  const tr = useNotebookTr()
  const notes = useStore(desk.notebook, ({ notes }) => notes)
  const [typed, setTyped] = useState('')
  // Without a note this is the draft of the open one. When there is no page any more, the sheet
  // has nothing to edit and closes.
  const page = usePageOf(desk, undefined)
  useCloseOnceGone(close, page === undefined)
  const tags = userTags(page?.tags ?? [])
  // Compared in lower case on both sides. An empty field leaves '', which every tag includes, so
  // all of them are offered.
  const wanted = typed.trim().toLowerCase()
  const known = tagCounts(notes).filter(({ tag }) => !isSourceTag(tag) && tag.toLowerCase().includes(wanted))
  // The Set drops repeats and keeps the order: a, b with b, c added gives a, b, c. Adding a tag
  // that the note has already is therefore harmless.
  const add = (more: readonly string[]) => void desk.setTags([...new Set([...tags, ...more])])
  const remove = (tag: string) => void desk.setTags(tags.filter((other) => other !== tag))
  return (
    <Sheet title={tr('管理标签')} close={close}>
      <FieldWithButton
        label={tr('添加标签')}
        placeholder={tr('输入新标签，回车添加')}
        submit={tr('添加', 'Add')}
        onChange={setTyped}
        onSubmit={(text) => {
          // '#a， b,,' gives a and b: full-width commas part tags too, leading # signs go, and
          // empty pieces are dropped. If nothing is left, the desk isn't asked to change anything.
          const more = typedTags(text)
          if (more.length > 0) add(more)
        }}
      />
      <div className={styles.tags}>
        {tags.length > 0 && (
          <section>
            <h3>{tr('当前标签')}</h3>
            <div className={styles.chips}>
              {tags.map((tag) => (
                <Chip key={tag} aria-label={`${tr('移除标签 ')}${tag}`} data-once onClick={() => remove(tag)}>
                  <span className={styles.tag}>#{tag}</span>
                  <Icon name="close" size={12} full />
                </Chip>
              ))}
            </div>
          </section>
        )}
        {known.length > 0 && (
          <section>
            <h3>{tr('已有标签')}</h3>
            <div className={styles.chips}>
              {known.map(({ tag, count }) => (
                <Chip
                  key={tag}
                  selected={tags.includes(tag)}
                  onClick={() => (tags.includes(tag) ? remove(tag) : add([tag]))}
                >
                  <span className={styles.tag}>#{tag}</span> <small>{count}</small>
                </Chip>
              ))}
            </div>
          </section>
        )}
      </div>
    </Sheet>
  )
}

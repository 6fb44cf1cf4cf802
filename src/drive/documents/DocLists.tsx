import type { CSSProperties } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { CloudDocBlock } from './cloudDoc.ts'
import type { DocEditing } from './DocEditing.ts'
import styles from './DocLists.module.css'
import { firstNumber, itemText, listsIn } from './listText.ts'
import type { RichTextNode } from './richText.ts'

interface Props {
  block: CloudDocBlock
  canEdit: boolean
  editing: DocEditing
}

/** Bullets or numbers. A tap opens the bar in which its lines are written. */
export function DocList({ block, canEdit, editing }: Props) {
  const tr = useTr()
  if (!canEdit) return <Items list={block.content} />
  return (
    <button
      type="button"
      className={styles.list}
      title={tr('编辑列表')}
      onClick={() => editing.openList(block)}
    >
      <Items list={block.content} />
    </button>
  )
}

/** Of spans, for a button may hold nothing else. */
const Items = ({ list }: { list: RichTextNode }) => (
  <span
    className={styles.items}
    data-ordered={list.type === 'orderedList' || undefined}
    style={numbersOf(list) as CSSProperties}
  >
    {list.content?.map((item, at) => (
      <span
        // biome-ignore lint/suspicious/noArrayIndexKey: items have no ids.
        key={at}
        className={styles.item}
        data-done={item.attrs?.checked === true || undefined}
      >
        {itemText(item)}
        <Within item={item} />
      </span>
    ))}
  </span>
)

function numbersOf(list: RichTextNode) {
  const before = firstNumber(list) - 1
  return { '--before': before, '--digits': String(before + (list.content?.length ?? 0)).length }
}

const Within = ({ item }: { item: RichTextNode }) =>
  // biome-ignore lint/suspicious/noArrayIndexKey: lists have no ids.
  listsIn(item).map((list, at) => <Items key={at} list={list} />)

/** Things to do, each of which is ticked with a tap. */
export const TaskList = ({ block, canEdit, editing }: Props) => (
  <div className={styles.tasks}>
    {block.content.content?.map((task, at) => {
      const isDone = task.attrs?.checked === true
      return (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: tasks have no ids.
          key={at}
        >
          <button
            type="button"
            aria-pressed={isDone}
            disabled={!canEdit}
            className={styles.task}
            onClick={() => editing.toggleTask(block.id, at)}
          >
            <span className={styles.tick}>{isDone && <Icon name="check" size={14} full />}</span>
            <span>{itemText(task)}</span>
          </button>
          <span className={styles.within}>
            <Within item={task} />
          </span>
        </div>
      )
    })}
  </div>
)

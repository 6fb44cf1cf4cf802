/*
 * Draws one block of a cloud document, choosing by its kind, by whether its text is writable and
 * by whether the user may edit. `DocBlock` looks the block up by id and adds the frame, and
 * `Content` hands it to a list, an editor or a read-only view. The text itself isn't rendered by
 * React: `fields` or `drawLine` gets the element in a layout effect.
 */
import { type CSSProperties, memo, useLayoutEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useStore } from '#ui/useStore.ts'
import { presenceColor } from '../shared/presenceColor.ts'
import { blockText, isWritable } from './blockText.ts'
import type { CloudDocBlock } from './cloudDoc.ts'
import styles from './DocBlock.module.css'
import type { DocEditing, DocItem } from './DocEditing.ts'
import type { DocFields } from './DocFields.ts'
import { DocList, TaskList } from './DocLists.tsx'
import { drawLine } from './drawLine.ts'
import { readableText } from './richText.ts'

interface Props {
  id: string
  item: DocItem
  editing: DocEditing
  fields: DocFields
  canEdit: boolean
  /** Somebody else who writes in it. */
  other: string | undefined
}

/** One block, with a frame around it while somebody else is there. */
export const DocBlock = memo(function DocBlock({ canEdit, editing, fields, id, item, other }: Props) {
  const block = useStore(item, (view) => view.item?.blocks.get(id))
  // The map may no longer hold this id, for instance once the block has been deleted.
  if (!block) return null
  return (
    <div
      className={styles.block}
      data-kind={lookOf(block)}
      data-seen={other !== undefined || undefined}
      style={other === undefined ? undefined : ({ '--person': presenceColor(other) } as CSSProperties)}
    >
      <Content block={block} canEdit={canEdit} editing={editing} fields={fields} />
      {other !== undefined && <span className={styles.person}>{other}</span>}
    </div>
  )
})

type ContentProps = Pick<Props, 'canEdit' | 'editing' | 'fields'> & { block: CloudDocBlock }

/**
 * Rules and lists are settled by kind before `isWritable` is asked. What is left shows its
 * readable text, or a hint to open it on a computer when that is blank.
 */
function Content({ block, canEdit, editing, fields }: ContentProps) {
  const tr = useTr()
  const { kind } = block
  if (kind === 'horizontalRule') return <hr className={styles.rule} />
  if (kind === 'taskList') return <TaskList block={block} canEdit={canEdit} editing={editing} />
  if (kind === 'bulletList' || kind === 'orderedList')
    return <DocList block={block} canEdit={canEdit} editing={editing} />
  if (isWritable(block)) {
    return canEdit ? <CloudDocBlockEditor block={block} fields={fields} /> : <ReadBlock block={block} />
  }
  return (
    <p className={styles.foreign}>{readableText(block.content).trim() || tr('这部分内容请在电脑上查看')}</p>
  )
}

function CloudDocBlockEditor({ block, fields }: Pick<ContentProps, 'block' | 'fields'>) {
  const tr = useTr()
  const element = useRef<HTMLDivElement>(null)
  const { id, kind } = block
  useLayoutEffect(() => fields.show(element.current!, block), [block, fields])
  // Apart from the effect above, because its cleanup must wait until the editor unmounts or gets
  // another id. Joined with it, each new version of the block would remove the field while someone
  // may be writing in it.
  useLayoutEffect(() => () => fields.remove(id), [id, fields])
  return (
    // biome-ignore lint/a11y/useSemanticElements: a text area can't show looks.
    <div
      ref={element}
      role="textbox"
      aria-multiline="true"
      aria-label={tr(kind === 'heading' ? '标题' : '段落')}
      tabIndex={0}
      contentEditable="plaintext-only"
      suppressContentEditableWarning
      className={styles.text}
      data-block={id}
      data-hint={blockText(block) === '' ? tr(kind === 'heading' ? '标题' : '点此输入…') : undefined}
    />
  )
}

function ReadBlock({ block }: { block: CloudDocBlock }) {
  // One ref serves a `div` as well as a heading, hence both types.
  const element = useRef<HTMLDivElement & HTMLHeadingElement>(null)
  useLayoutEffect(() => drawLine(element.current!, block), [block])
  // `levelOf` stays within 1 to 3, so the empty place 0 of `headings` is never reached. A changed
  // level makes a new element, and the effect fills it, as the level comes from the same `block`.
  const Element = block.kind === 'heading' ? headings[levelOf(block)]! : 'div'
  return <Element ref={element} className={styles.text} />
}

/** Below the page's own. */
const headings = [undefined, 'h2', 'h3', 'h4'] as const

/**
 * Brings any value to a whole number from 1 to 3: 2.7 gives 2, 9 gives 3, and a missing level
 * becomes NaN and then 1.
 */
const levelOf = ({ content }: CloudDocBlock) =>
  Math.min(3, Math.max(1, Math.floor(Number(content.attrs?.level)) || 1))

/**
 * For the style sheet: a heading of level 2 becomes `heading2`, other blocks keep their kind.
 */
const lookOf = (block: CloudDocBlock) => (block.kind === 'heading' ? `heading${levelOf(block)}` : block.kind)

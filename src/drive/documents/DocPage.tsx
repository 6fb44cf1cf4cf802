/*
 * Draws a document's blocks in their order and, for whoever may edit, a button that adds a
 * paragraph at the end. Order, other people and the right to edit come from the item's store,
 * while one `DocFields` listens at the page's root and hands what is written to `editing`.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import styles from './CloudDocEditor.module.css'
import { DocBlock } from './DocBlock.tsx'
import type { DocEditing, DocItem } from './DocEditing.ts'
import { DocFields } from './DocFields.ts'

/**
 * Kept outside the component so that the selector answers with the same array as long as there is
 * no document.
 */
const none: readonly string[] = []

/** The blocks of a document from top to bottom. */
export function DocPage({ editing, item }: { item: DocItem; editing: DocEditing }) {
  const tr = useTr()
  const page = useRef<HTMLDivElement>(null)
  const [fields] = useState(() => new DocFields(editing))
  const order = useStore(item, (view) => view.item?.order ?? none)
  const others = useStore(item, (view) => view.others)
  const canEdit = useStore(item, (view) => view.item?.role !== 'viewer' && !view.gone)
  // `listen` answers with the function that ends it, which React takes as the effect's cleanup.
  useLayoutEffect(() => fields.listen(page.current!), [fields])
  return (
    <div ref={page} className={styles.scroll}>
      <div className={styles.paper}>
        {order.map((id) => (
          <DocBlock
            key={id}
            id={id}
            item={item}
            editing={editing}
            fields={fields}
            canEdit={canEdit}
            other={others.length > 0 ? others.find(({ place }) => place === id)?.username : undefined}
          />
        ))}
        {canEdit && (
          <button type="button" className={styles.add} data-once onClick={() => fields.addParagraph()}>
            <Icon name="plus" size={18} />
            {tr('点此添加段落')}
          </button>
        )}
      </div>
    </div>
  )
}

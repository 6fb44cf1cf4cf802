/*
 * Shows one cloud document with its header, its trouble notice, its blocks and a bar for the list
 * being edited. The id picks an item from the documents of `ctl`, and a `DocEditing` made for that
 * item holds what is being edited. Header, notice and page each read the same item, so a reload or
 * a removal started in the header shows in the others.
 */
import { type ReactNode, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useBackHandlerWhen } from '#ui/layers/back.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import { ItemTrouble } from '../shared/ItemTrouble.tsx'
import { roleNames } from '../shared/role.ts'
import type { SharedCtl } from '../shared/sharedKind.ts'
import styles from './CloudDocEditor.module.css'
import { DocEditing } from './DocEditing.ts'
import { DocPage } from './DocPage.tsx'
import { cloudDocs } from './docKind.ts'
import { ListBar } from './ListBar.tsx'

interface Props {
  ctl: SharedCtl
  id: string
  /** Tells it from others of the same title. */
  note?: ReactNode
  onBack: () => void
}

/** A document that several people write at once. */
export const CloudDocEditor = (props: Props) => <OpenDoc key={props.id} {...props} />

/**
 * The initialisers below run once per mount. Another document gets its own item and editing state
 * because the caller keys this component by id; without the key both would stay with the first id.
 */
function OpenDoc({ ctl, id, note, onBack }: Props) {
  const [item] = useState(() => cloudDocs(ctl)(id))
  const [editing] = useState(() => new DocEditing(item))
  const list = useStore(editing, ({ list }) => list)
  const isThere = useStore(item, (view) => view.item !== undefined)
  const hasFailed = useStore(item, ({ error }) => error !== '')

  // While a list is open, Back closes that list and is used up, so it doesn't leave the document.
  useBackHandlerWhen(list !== undefined, () => {
    editing.closeList()
    return true
  })
  return (
    <div className={styles.page}>
      <Head item={item} note={note} onBack={onBack} />
      <Trouble item={item} />
      {isThere ? <DocPage item={item} editing={editing} /> : !hasFailed && <ConversationSkeleton />}
      {list && <ListBar key={list.block.id} text={list.text} editing={editing} />}
    </div>
  )
}

/**
 * What comes of `cloudDocs(ctl)(id)`: the outer call gives a function, and that one gives the
 * item.
 */
type Item = ReturnType<ReturnType<typeof cloudDocs>>

function Head({ item, note, onBack }: Pick<Props, 'note' | 'onBack'> & { item: Item }) {
  const tr = useTr()
  const confirm = useConfirm()
  // An empty title falls back to the general name too, not just one that hasn't loaded.
  const title = useStore(item, (view) => view.item?.title) || tr('云文档')
  const role = useStore(item, (view) => view.item?.role)
  const remove = async () => {
    const isGone = await confirm({
      title: `${tr('删除文档')}「${title}」?`,
      message: (
        <>
          {note}
          {note && <br />}
          {tr('文档内容会被删除;7 天内可联系管理员恢复。')}
        </>
      ),
      confirmText: tr('删除'),
      danger: true,
      // Answers nothing when the removal went through, otherwise the error. That is read from a
      // fresh snapshot after the wait, since this closure knows only what was drawn before.
      act: async () => ((await item.remove()) ? undefined : item.snapshot().error),
    })
    if (isGone) onBack()
  }
  return (
    <PageHeader
      title={
        <span className={styles.title}>
          <span className={styles.name}>{title}</span>
          {role && <Tag>{tr(roleNames[role])}</Tag>}
        </span>
      }
      note={note}
      onBack={onBack}
      actions={
        <>
          <IconButton icon="refresh" label={tr('刷新')} onClick={() => void item.reload()} />
          {role === 'owner' && (
            <IconButton icon="trash" label={tr('删除文档')} onClick={() => void remove()} />
          )}
        </>
      }
    />
  )
}

/**
 * Each field is selected by itself and they are put together while drawing: a selector that built
 * the object would answer a new one on each run.
 */
function Trouble({ item }: { item: Item }) {
  const error = useStore(item, (view) => view.error)
  const gone = useStore(item, (view) => view.gone)
  const refused = useStore(item, (view) => view.refused)
  return <ItemTrouble item={item} view={{ error, gone, refused }} />
}

/*
 * Shows a list of cloud tables or documents and opens the chosen one in a stack of pages. Both
 * exported screens differ only in the name that picks the store for the signed-in user. The list
 * page creates items, opens them through the shared `OpenPages` and, inside a group, offers the
 * sheet for attaching existing ones. Creating can be started from its own buttons or from the
 * surrounding page, which receives the same actions while the list is mounted.
 */
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { OpenPages } from '#ui/panes/OpenPages.ts'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { useStore } from '#ui/useStore.ts'
import { AttachSheet } from './AttachSheet.tsx'
import styles from './CloudListScreen.module.css'
import { type CloudLists, cloudListsFor } from './CloudLists.ts'
import { CloudRows } from './CloudRows.tsx'
import type { CloudScreenActions } from './CloudScreenActions.ts'
import type { CloudListName } from './cloudList.ts'
import { openItemNote } from './ItemNote.tsx'

interface Host {
  /** Shows only what is attached to this group. */
  conv?: string
  /** With it the list has a header of its own. */
  onBack?: () => void
  /** Stands above the list in place of that header. */
  head?: ReactNode
  /** Gets what the buttons around the list do; nothing once it has closed. */
  bindActions?: (actions: CloudScreenActions | null) => void
}

interface Props extends Host {
  ctl: MultiNodeController
}

/** Tables that several people write at once. */
export const CloudTablesScreen = (props: Props) => <CloudListScreen name="tables" {...props} />

/** Documents that several people write at once. */
export const CloudDocsScreen = (props: Props) => <CloudListScreen name="docs" {...props} />

function CloudListScreen({ ctl, name, ...host }: Props & { name: CloudListName }) {
  const lists = useController(ctl, cloudListsFor[name])
  // Made in the initializer so that one stack lasts as long as the screen; a new one at each
  // render would lose what is open.
  const [pages] = useState(() => new OpenPages<string>((id) => id))
  return (
    <PageStack
      pages={pages}
      list={<OpenList ctl={ctl} lists={lists} pages={pages} {...host} />}
      render={(id, back) => <OpenItem key={id} {...{ ctl, id, lists }} conv={host.conv} onBack={back} />}
    />
  )
}

interface ItemProps extends Pick<Props, 'conv' | 'ctl'> {
  id: string
  lists: CloudLists
  onBack: () => void
}

/**
 * Mounted under a key of its `id`, so another item starts with a fresh copy of the lists instead
 * of keeping the previous one's.
 */
function OpenItem({ conv, ctl, id, lists, onBack }: ItemProps) {
  const { Editor } = lists.kind
  // While somebody writes, the lists needn't be read anew.
  const [known] = useState(lists.snapshot().lists)
  const note = openItemNote({ conv, ctl, id, lists: known })
  return <Editor ctl={ctl} id={id} note={note} onBack={onBack} />
}

interface ListProps extends Props {
  lists: CloudLists
  pages: OpenPages<string>
}

function OpenList({ bindActions, conv, ctl, head, lists, onBack, pages }: ListProps) {
  const tr = useTr()
  const { kind } = lists
  const isCreating = useStore(lists, (view) => view.isCreating)
  const attaching = useOver()
  const create = async () => {
    // Remembered before the request: if `a` was open at the start and `b` is when the answer
    // comes, the new item isn't pushed over `b`.
    const { open } = pages.snapshot()
    // Undefined when another creation is still running, when this one failed, or when the new item
    // couldn't be attached to the group.
    const id = await lists.create(conv)
    // Whoever has opened something else meanwhile finds the new one in the list.
    if (id !== undefined && pages.snapshot().open === open) pages.open(id)
  }

  // The effect below binds only once, so this gives the page around it a function that still uses
  // the current `conv` and `lists`.
  const latest = useEffectEvent(() => void create())
  // Looks at the state when pressed rather than when rendered, so the function that was bound once
  // can both open and close.
  const toggleAttach = () => {
    const { now } = attaching.snapshot()
    if (now) now.close()
    else attaching.open(true)
  }
  const bind = useEffectEvent((actions: CloudScreenActions | null) => bindActions?.(actions))
  // On unmount the host gets null, so it doesn't keep buttons that act on a list which is gone.
  useEffect(() => {
    bind({ create: () => latest(), toggleAttach })
    return () => bind(null)
  }, [])

  // The create button sits in the header when there is `onBack`, and floats over the list when
  // there is neither that nor a group. In a group without `onBack` there is none here, and
  // creating depends on `bindActions`.
  return (
    <div className={styles.screen}>
      <div className={styles.scroller}>
        {head}
        {onBack && (
          <PageHeader
            title={tr(conv === undefined ? kind.title : kind.groupTitle)}
            onBack={onBack}
            actions={
              <IconButton
                icon="plus"
                label={tr(kind.create)}
                disabled={isCreating}
                data-once
                onClick={() => void create()}
              />
            }
          />
        )}
        <CloudRows ctl={ctl} lists={lists} conv={conv} onOpen={pages.open} />
      </div>
      {!onBack && conv === undefined && (
        <button
          type="button"
          className={styles.create}
          aria-label={tr(kind.create)}
          disabled={isCreating}
          data-once
          onClick={() => void create()}
        >
          <Icon name="plus" size={24} />
        </button>
      )}
      {conv !== undefined && (
        <Opened over={attaching}>
          {(_, close) => <AttachSheet ctl={ctl} lists={lists} conv={conv} close={close} />}
        </Opened>
      )}
    </div>
  )
}

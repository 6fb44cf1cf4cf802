/*
 * Offers the user's own items for attaching to one group and asks before doing so. The rows come
 * from the shared store: what is already in the group is taken out first, then the search narrows
 * the rest. A confirmed choice closes the sheet and leaves the request to the store, which also
 * keeps any error for the list behind.
 */
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { sheetSearchThreshold } from '#ui/sheets/SelectSheet.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import styles from './AttachSheet.module.css'
import type { CloudLists } from './CloudLists.ts'
import type { CloudListItem } from './cloudList.ts'
import { ItemNote } from './ItemNote.tsx'

interface Props {
  ctl: MultiNodeController
  lists: CloudLists
  conv: string
  close: Close
}

/** The user's own that don't hang in the group yet. */
export function AttachSheet({ close, conv, ctl, lists: store }: Props) {
  const tr = useTr()
  const { kind } = store
  const { applied, inputProps } = useSearchBox()
  const lists = useStore(store, (view) => view.lists)
  // Counts this group only, so an item that hangs in another group is still offered. Until the
  // lists have come the set is empty.
  const attached = new Set(lists?.inGroups.filter((item) => item.conv === conv).map(({ id }) => id))
  const rows = lists ? [...lists.mine, ...lists.sharedOut].filter(({ id }) => !attached.has(id)) : []
  const wanted = applied.toLowerCase()
  const found = rows.filter(({ title }) => (title || tr(kind.title)).toLowerCase().includes(wanted))
  const confirm = useConfirm()
  const noteOf = (item: CloudListItem) => <ItemNote ctl={ctl} item={item} lists={lists} conv={conv} />
  const attach = async (item: CloudListItem, title: string) => {
    const isMeant = await confirm({
      title: fillPlaceholders(tr('把「{title}」挂进本群?'), { title }),
      message: (
        <>
          {noteOf(item)}
          <br />
          {tr(kind.attachNote)}
        </>
      ),
      confirmText: tr('挂进本群'),
    })
    if (!isMeant) return
    // Closes without waiting for the answer; the result of `attach` is dropped because the store
    // puts a failure into its own view.
    close()
    void store.attach(item.id, conv)
  }
  // The search field depends on `rows`, not `found`, so it doesn't vanish while typing narrows the
  // result.
  return (
    <Sheet title={tr(kind.attach)} close={close}>
      {rows.length > sheetSearchThreshold && (
        <div className={styles.search}>
          <SearchField {...inputProps} placeholder={tr('搜索')} />
        </div>
      )}
      {found.length === 0 ? (
        <p className={styles.none}>
          {tr(!lists ? '加载中…' : rows.length === 0 ? kind.nothingToAttach : '没有匹配项')}
        </p>
      ) : (
        <div className={styles.well}>
          {found.map((item) => {
            const title = item.title || tr(kind.title)
            return (
              <Row
                key={item.id}
                title={title}
                note={noteOf(item)}
                value={<Tag>{tr('挂进本群')}</Tag>}
                leads="nowhere"
                onClick={() => void attach(item, title)}
              />
            )
          })}
        </div>
      )}
    </Sheet>
  )
}

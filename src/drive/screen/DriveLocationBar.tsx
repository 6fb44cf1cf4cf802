/*
 * Draws the way to the current folder, the search field and the heading with its count and the
 * button for selecting several. All of it follows the drive's listing and selection stores, and
 * each tap goes back to them: crumbs and the "up" button cut the path to a given depth, and the
 * field hands over its text as it is typed and applied.
 */
import { useTr } from '#i18n/locale.ts'
import { counted } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useStore } from '#ui/useStore.ts'
import { mayChange } from '../files/driveRights.ts'
import type { Drive } from '../files/openDrive.ts'
import styles from './DriveLocationBar.module.css'

interface Props {
  drive: Drive
  /** How much lies here. */
  count: number
}

/** Where in the drive we are, and the ways to elsewhere. */
export function DriveLocationBar({ drive, count }: Props) {
  const tr = useTr()
  const { conv, listing, selection } = drive
  const { found, manage, path, searchText } = useStore(listing)
  const { rows: files } = useStore(listing.files)
  // While a selection runs, its button stays even if the count drops to 0 or no file may be
  // changed, so there is a way to end it.
  const { isSelecting } = useStore(selection)
  // One file that the user may change is enough to offer selecting.
  const maySelect = files.some((file) => mayChange({ conv, manage, me: listing.me }, file))
  const root = tr(conv === undefined ? '云盘' : '群文件')
  // At the root the path is empty, and the drive's own name stands in.
  const here = path.at(-1)?.name ?? root
  return (
    <>
      {path.length > 0 && (
        <>
          <Crumbs names={[root, ...path.map(({ name }) => name)]} onOpen={listing.cutPath} />
          <button type="button" className={styles.up} onClick={() => listing.cutPath(path.length - 1)}>
            <Icon name="chevronUp" size={16} />
            <span>
              {tr('返回上一级')}
              <small>{path.at(-2)?.name ?? root}</small>
            </span>
          </button>
        </>
      )}
      <SearchField
        value={searchText}
        placeholder={tr('搜索文件名')}
        clearLabel={tr('清空')}
        onChange={listing.type}
        onApply={listing.search}
      />
      <div className={styles.place}>
        <h2>{found ? `${tr('搜索')}「${found}」` : here}</h2>
        {count > 0 && !isSelecting && <span>{counted(count, tr('项'))}</span>}
        {(isSelecting || (maySelect && count > 0)) && (
          <Button kind="text" size="small" onClick={isSelecting ? selection.end : selection.begin}>
            {tr(isSelecting ? '取消' : '多选')}
          </Button>
        )}
      </div>
    </>
  )
}

interface CrumbsProps {
  names: readonly string[]
  /** Goes back to where so many folders are left. */
  onOpen: (depth: number) => void
}

/** The way from the root; of a long one the middle is left out. */
function Crumbs({ names, onOpen }: CrumbsProps) {
  const tr = useTr()
  // The index serves as the depth, which is the number of folders left after a tap. For root, A,
  // B, C the row reads "root … B C": C has depth 3, equal to the number of folders, so it is plain
  // text, while B calls onOpen(2) and keeps A and B. The names must start with the root, which is
  // used without a check.
  const [root, ...folders] = names.map((name, depth) => ({ name, depth }))
  return (
    <nav className={styles.crumbs} aria-label={tr('位置')}>
      <button type="button" onClick={() => onOpen(0)}>
        {root!.name}
      </button>
      {folders.length > 2 && <span>…</span>}
      {folders.slice(-2).map(({ name, depth }) =>
        depth === folders.length ? (
          <strong key={depth}>{name}</strong>
        ) : (
          <button key={depth} type="button" onClick={() => onOpen(depth)}>
            {name}
          </button>
        ),
      )}
    </nav>
  )
}

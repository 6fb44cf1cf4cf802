/*
 * Draws a flat list of folder and document rows in one card, with the depth of a row as its
 * indentation. It keeps no folder state itself: a click goes up through the callbacks, and the
 * caller answers with another `place` and other rows. Long lists are drawn in part, with a marker
 * at the end for the rest.
 */
import type { CSSProperties } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { extensionOf } from '#shared/files/paths.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import type { KnowledgeDocument } from './documentRecords.ts'
import styles from './documents.module.css'
import type { Folder, TreePlace, TreeRow } from './documentTree.ts'

interface Props {
  rows: readonly TreeRow[]
  /**
   * Marks the current folder and tells which ones are open. The rows must be built from the same
   * open folders, or the arrows wouldn't fit what is listed.
   */
  place: TreePlace
  /** They come from everywhere, so each says where it lies. */
  isSearch: boolean
  /** The computer gets ready to read documents. */
  isPreparing: boolean
  /**
   * Disables all document rows, not just the one that is on its way.
   */
  isDownloading: boolean
  onFolder: (path: string, isOpen: boolean) => void
  onDownload: (document: KnowledgeDocument) => void
  onMore: (document: KnowledgeDocument) => void
}

/**
 * Indentation stops here so that names keep their room. A row at depth 5 is indented like one at
 * depth 3 and shows its path instead; at depth 3 the indentation still tells enough.
 */
const deepest = 3

export function DocumentTree(props: Props) {
  const { rows, place, isSearch } = props
  const { count, end } = useGrowingCount(isSearch, 100)
  // Comes after the hook, which React needs to be called on every render. The words for an empty
  // list are the caller's.
  if (!rows.length) return null
  // The slash before a folder's path keeps its key apart from a document id that is spelled the
  // same. While rows are left over, as with 250 rows and a count of 100, the empty element with
  // `end` follows the last one drawn.
  return (
    <Card>
      {rows.slice(0, count).map(({ folder, document, depth }) => (
        <div
          key={folder ? `/${folder.path}` : document.id}
          className={styles.row}
          data-current={folder?.path === place.folder || undefined}
          style={{ '--depth': Math.min(depth, deepest) } as CSSProperties}
        >
          {folder ? (
            <FolderRow
              folder={folder}
              isDeep={depth > deepest}
              isOpen={place.open.has(folder.path)}
              onFolder={props.onFolder}
            />
          ) : (
            <DocumentRow {...props} document={document} isPlaceShown={isSearch || depth > deepest} />
          )}
        </div>
      ))}
      {rows.length > count && <div ref={end} />}
    </Card>
  )
}

interface FolderProps extends Pick<Props, 'onFolder'> {
  folder: Folder
  isDeep: boolean
  isOpen: boolean
}

/**
 * Passes on the state that is wanted, not the present one: a click on an open folder sends false.
 */
const FolderRow = ({ folder: { path, name, count }, isDeep, isOpen, onFolder }: FolderProps) => (
  <button
    type="button"
    className={styles.folder}
    aria-expanded={isOpen}
    onClick={() => onFolder(path, !isOpen)}
  >
    <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={14} />
    <Icon name="folder" size={18} full />
    <span className={styles.name}>
      {name}
      {isDeep && <small className={styles.path}>{path}</small>}
    </span>
    <span className={styles.count}>{count}</span>
  </button>
)

interface DocumentProps extends Pick<Props, 'isPreparing' | 'isDownloading' | 'onDownload' | 'onMore'> {
  document: KnowledgeDocument
  isPlaceShown: boolean
}

/**
 * The tile takes at most four characters after the dot, so '.markdown' becomes 'MARK'. An error
 * that comes with a ready document isn't shown, since the document can be used all the same.
 */
function DocumentRow({ document, isPlaceShown, ...props }: DocumentProps) {
  const tr = useTr()
  const { name, folder, status, error } = document
  return (
    <Row
      leading={<span className={styles.tile}>{extensionOf(name).slice(1, 5).toUpperCase()}</span>}
      title={name}
      note={
        <>
          {isPlaceShown && <span className={styles.path}>{folder || tr('知识库根目录')}</span>}
          <DocumentStatus document={document} isPreparing={props.isPreparing} />
          {error && status !== 'ready' && (
            <span className={styles.note} data-status={status}>
              {tr(error)}
            </span>
          )}
        </>
      }
      leads="nowhere"
      tooltip={tr('下载原件')}
      disabled={props.isDownloading}
      onClick={() => props.onDownload(document)}
      action={
        <IconButton
          icon="dots"
          tone="dim"
          label={tr('文件操作')}
          aria-description={name}
          onClick={() => props.onMore(document)}
        />
      }
    />
  )
}

function DocumentStatus({ document, isPreparing }: { document: KnowledgeDocument; isPreparing: boolean }) {
  const tr = useTr()
  const { status, pages, chunks } = document
  // A status that is added to the type needs its words here, and an icon below unless it gets a
  // spinner; the type check fails otherwise.
  const text = {
    ready: tr('已入索引'),
    parsing: tr('解析中'),
    'needs-env': isPreparing ? tr('等待解析环境') : tr('需解析环境'),
    error: tr('失败'),
  }[status]
  // Pages go before chunks: 12 pages and 40 chunks give '12 页', no pages and 40 chunks give '40
  // 块'. With neither it is false, and the dot is left out too.
  const size =
    pages > 0
      ? fillPlaceholders(tr('{n} 页'), { n: pages })
      : chunks > 0 && fillPlaceholders(tr('{n} 块'), { n: chunks })
  return (
    <span className={styles.status} data-status={status}>
      {status === 'parsing' ? <Spinner size={12} /> : <Icon name={statusIcons[status]} size={13} full />}
      {text + (size ? ` · ${size}` : '')}
    </span>
  )
}

/**
 * 'parsing' is missing because it has the spinner. `as const` keeps the names literal instead of
 * widening them to string.
 */
const statusIcons = { ready: 'check', 'needs-env': 'hourglass', error: 'warn' } as const

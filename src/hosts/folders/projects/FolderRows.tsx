/*
 * Lists project folders with a search box and, on each row, a menu to relocate or remove the
 * folder. It changes nothing itself: both actions hand the folder to the parent, which passes a
 * new list down. Beside the path stands the computer's complaint, if it has one that still fits
 * the folder.
 */
import { useTr } from '#i18n/locale.ts'
import type { ProjectFolder, ProjectWorkspaceReply } from '#shared/hosts/projectWorkspace.ts'
import { MenuButton } from '#ui/kit/Menu.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { pathBaseName } from '../listing.ts'
import styles from './ProjectFoldersSheet.module.css'

interface Props {
  folders: readonly ProjectFolder[]
  /** As the computer has them. */
  snapshot: ProjectWorkspaceReply | undefined
  locked: boolean
  /**
   * Gets the very object from `folders`, so the parent may compare by identity.
   */
  onRelocate: (folder: ProjectFolder) => void
  /**
   * Can't be chosen for the last folder. The menu counts all folders and not those found, so a
   * search that narrows three folders to one still lets that one be removed.
   */
  onRemove: (folder: ProjectFolder) => void
}

export function FolderRows({ folders, snapshot, locked, onRelocate, onRemove }: Props) {
  const tr = useTr()
  const { applied, inputProps } = useSearchBox()
  // Matches anywhere in the whole path, regardless of case: `SRV` finds `/srv/site`.
  const found = folders.filter(({ path }) => path.toLowerCase().includes(applied.toLowerCase()))
  return (
    <>
      <SearchField {...inputProps} placeholder={tr('搜索文件夹')} />
      <div className={styles.rows}>
        {found.map((folder) => (
          <Row
            key={folder.id}
            icon="folder"
            title={<b>{pathBaseName(folder.path)}</b>}
            note={
              <>
                {folder.path}
                <Unavailable folder={folder} snapshot={snapshot} />
              </>
            }
            action={
              <MenuButton
                icon="dots"
                tone="faint"
                label={`${tr('更多操作')} · ${folder.path}`}
                items={[
                  {
                    label: tr('重新定位'),
                    icon: 'folder',
                    disabled: locked,
                    onSelect: () => onRelocate(folder),
                  },
                  {
                    label: tr('移除'),
                    icon: 'trash',
                    danger: true,
                    disabled: locked || folders.length === 1,
                    onSelect: () => onRemove(folder),
                  },
                ]}
              />
            }
          />
        ))}
      </div>
      {folders.length > 0 && found.length === 0 && <p className={styles.none}>{tr('没有匹配项')}</p>}
    </>
  )
}

/** What the computer says of a folder that it can't find, as long as the folder is still the one it knows. */
function Unavailable({ folder, snapshot }: { folder: ProjectFolder; snapshot: Props['snapshot'] }) {
  const tr = useTr()
  // Both id and path must match. If the draft has moved a folder from `/a` to `/b` under the same
  // id, what the computer said of `/a` no longer applies.
  const isSame = snapshot?.workspace.folders.some(({ id, path }) => id === folder.id && path === folder.path)
  const known = isSame ? snapshot?.availability?.find(({ id }) => id === folder.id) : undefined
  // Without a word from the computer nothing is shown: unknown isn't taken for unavailable.
  if (!known || known.available) return null
  return (
    <span className={styles.trouble}>
      {tr('目录不可用')} {tr(known.error ?? '')}
    </span>
  )
}

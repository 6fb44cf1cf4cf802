/*
 * Shows a session's project folders as a small pill or a larger summary, and opens the sheet to
 * edit them on a click. Both looks get the same folders and the same way to open, so they differ
 * in display only. The folders come from the computer's workspace or, until there is one, from the
 * working folder.
 */
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import { useController } from '#relay/useController.ts'
import type { ProjectFolder } from '#shared/hosts/projectWorkspace.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { pathBaseName } from '../listing.ts'
import styles from './ProjectFolderChip.module.css'
import { type ProjectFoldersProps, ProjectFoldersSheet } from './ProjectFoldersSheet.tsx'
import { firstFolders } from './projectDraft.ts'
import { useProjectWorkspace } from './useProjectWorkspace.ts'

/**
 * Only the controller, host and session are required; the rest falls back to the defaults in the
 * component.
 */
type Props = Pick<ProjectFoldersProps, 'ctl' | 'host' | 'sessionId'> &
  Partial<ProjectFoldersProps> & {
    /** A pill among others, or a block of a form that tells more. */
    variant?: 'chip' | 'summary'
  }

/** Shows the project folders of a coding session and opens them. */
export function ProjectFolderChip(props: Props) {
  const { ctl, host, sessionId, cwd = '', create = false, busy = false, variant = 'chip' } = props
  const editing = useOver()
  // Part of the sheet's key, together with host and session. When one of the three changes, a new
  // sheet is mounted, so a draft can't carry over to another account or session.
  const account = useController(ctl, accountKeyOf)
  const state = useProjectWorkspace(ctl, host, sessionId, true)
  // The computer's list wins, even an empty one. Without a snapshot the working folder stands in,
  // but only if the session may be given its first folders; otherwise the list is empty.
  const folders = state?.snapshot?.workspace.folders ?? (create && cwd ? firstFolders(cwd) : [])
  const Look = variant === 'chip' ? FolderPill : FolderSummary
  return (
    <>
      <Look folders={folders} onOpen={() => editing.open(true)} />
      <Opened over={editing}>
        {(_, close) => (
          <ProjectFoldersSheet
            key={JSON.stringify([account, host, sessionId])}
            {...{ ctl, host, sessionId, cwd, create, busy }}
            onClose={close}
          />
        )}
      </Opened>
    </>
  )
}

interface LookProps {
  folders: readonly ProjectFolder[]
  onOpen: () => void
}

/**
 * A single folder goes by its own name, `/srv/site` as `site`; none or several go by the general
 * label. The count is left out at zero, where `||` turns 0 into undefined.
 */
function FolderPill({ folders, onOpen }: LookProps) {
  const tr = useTr()
  const name = tr('项目文件夹')
  return (
    <Chip icon="folder" chevron aria-label={name} aria-haspopup="dialog" title={name} onClick={onOpen}>
      <span className={styles.name}>{folders.length === 1 ? pathBaseName(folders[0]!.path) : name}</span>
      {folders.length || undefined}
    </Chip>
  )
}

const shownFolders = 2

function FolderSummary({ folders, onOpen }: LookProps) {
  const tr = useTr()
  // With five folders two are shown and the count says that three more exist. With one or two,
  // `more` is zero or less and the plain total is shown. The full path is written out only for a
  // single folder.
  const more = folders.length - shownFolders
  return (
    <button type="button" className={styles.summary} aria-haspopup="dialog" onClick={onOpen}>
      <span className={styles.folders}>
        {folders.slice(0, shownFolders).map(({ id, path }) => (
          <span key={id} className={styles.folder} title={path}>
            <Icon name="folder" size={18} full />
            <span className={styles.texts}>
              <b>{pathBaseName(path)}</b>
              {folders.length === 1 && <small>{path}</small>}
            </span>
          </span>
        ))}
        {folders.length === 0 && tr('项目文件夹')}
      </span>
      <span className={styles.count}>
        {more > 0 ? fillPlaceholders(tr('还有{count}个'), { count: more }) : folders.length}
      </span>
      <Icon name="chevronRight" size={16} />
    </button>
  )
}

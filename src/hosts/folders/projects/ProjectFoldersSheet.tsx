/*
 * Lets the user edit a session's project folders as a draft and save them to the computer. What is
 * shown is the draft if there is one, else the state of the workspace; paths that were typed or
 * picked both go through `apply` into `edit`, which starts the draft. `save` sends it, and it is
 * dropped once the save is confirmed, found in the computer's state or settled by `reconcile`. A
 * save with an unknown outcome locks the list until it is settled.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { randomId } from '#platform/randomId.ts'
import { errorMessage } from '#relay/errors.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import type { ProjectFolder } from '#shared/hosts/projectWorkspace.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { useLateWord } from '#ui/layers/lateWord.ts'
import { useLedAwayQuestion } from '#ui/layers/leaving.ts'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { FileBrowserPage } from '../FileBrowserPage.tsx'
import { FolderRows } from './FolderRows.tsx'
import { PathEntry } from './PathEntry.tsx'
import styles from './ProjectFoldersSheet.module.css'
import { ProjectStatus } from './ProjectStatus.tsx'
import {
  applyFolderPath,
  draftOf,
  isSaved,
  isStale,
  type ProjectDraft,
  projectFoldersMax,
  saveRequest,
} from './projectDraft.ts'
import { load, stateOf, useProjectWorkspace } from './useProjectWorkspace.ts'
import { useSessionRunning } from './useSessionRunning.ts'

export interface ProjectFoldersProps {
  ctl: MultiNodeController
  host: string
  sessionId: string
  /** The session's working folder, with which it begins when it has no project folders yet. */
  cwd: string
  /** The session may get its first folders here. */
  create: boolean
  /** Something is under way that the folders mustn't change under. */
  busy: boolean
}

/** Which path is being typed: that of a new folder, or of one that lies elsewhere now. */
interface Entry {
  /**
   * Set when an existing folder gets a new path, absent when a folder is added.
   */
  relocated?: ProjectFolder
  path: string
}

/**
 * Failures that mean the computer's workspace isn't the one the draft started from; after them the
 * state is loaded again.
 */
const changedElsewhere = /PROJECT_WORKSPACE_(CONFLICT|MISSING)/

/** The folders in which a coding session works. */
export function ProjectFoldersSheet(props: ProjectFoldersProps & { onClose: Close }) {
  const { ctl, host, sessionId, cwd, create, busy, onClose } = props
  const tr = useTr()
  const state = useProjectWorkspace(ctl, host, sessionId, true) ?? { phase: 'idle' }
  const isRunning = useSessionRunning(ctl, host, sessionId)
  const isOnline = useController(ctl, (ctl) => ctl.reachOf(host) === 'there')
  const hostName = useController(ctl, (ctl) => ctl.hosts.find((row) => row.device === host)?.name || host)
  // Undefined means that nothing has been changed, which is not the same as a draft with no
  // folders.
  const [edited, setEdited] = useState<ProjectDraft>()
  const [entry, setEntry] = useState<Entry>()
  const picking = useOver()
  const [error, setError] = useState<string>()

  const order = useLateWord()
  const confirm = useConfirm()
  // Asks only while there is a draft, as nothing else would be lost.
  useLedAwayQuestion(edited !== undefined, () =>
    confirm({ message: tr('放弃未保存的修改？'), confirmText: tr('放弃'), danger: true }),
  )

  // A save whose answer got lost shows in nothing else.
  if (edited && isSaved(edited, state)) setEdited(undefined)
  const { phase, snapshot } = state
  const scope = { host, sessionId }
  // A draft takes precedence, so news from the computer doesn't overwrite what the user is
  // editing. Without one, the folders follow the state with each render.
  const draft = edited ?? draftOf(state, create, cwd)
  const folders = draft?.folders ?? []
  const isEditable = !busy && !isRunning && isOnline
  // Until the outcome is known, a further change would build on a list that may or may not have
  // been saved.
  const isUnsettled = phase === 'saving' || phase === 'unknown'
  const isLocked = !isEditable || isUnsettled || (phase === 'missing' && !create) || !draft
  // A stale draft can still be edited, but the save button stays disabled.
  const stale = edited !== undefined && isStale(edited, state)
  const isFull = folders.length >= projectFoldersMax

  // `reconcile` may ask long after the click whether it can retry. The ref gives the value of the
  // latest render, where a plain variable would keep that of the click.
  const mayRetry = useRef(isEditable)
  useLayoutEffect(() => {
    mayRetry.current = isEditable
  }, [isEditable])

  // The one way to a changed draft. It copies the current draft and replaces only its folders, and
  // it ignores the call while the sheet is locked.
  const edit = (changed: readonly ProjectFolder[]) => {
    if (!draft || isLocked) return
    setEdited({ ...draft, folders: changed })
    setError(undefined)
  }
  const endEntry = () => setEntry(undefined)
  /** False while nothing can be changed. */
  const apply = (path: string) => {
    // False keeps the picker open, as its caller closes it only on true.
    if (isLocked) return false
    // With the id of a relocated folder the path is applied to that folder; without one it is
    // added as new.
    const applied = applyFolderPath(folders, path, entry?.relocated?.id, randomId)
    if (applied.folders) {
      edit(applied.folders)
      endEntry()
    } else setError(applied.error)
    // Also true for a path that was refused: the picker closes, and the error is seen in the sheet
    // behind it.
    return true
  }
  const save = async () => {
    if (!draft) return
    // Ordered before the wait, so a failure can still be told if the sheet has been closed
    // meanwhile.
    const tell = order(tr('项目文件夹'))
    // The working folder goes along only for a first save, when no snapshot exists and the session
    // may be given folders. In that case the save button works without any edit.
    const request = saveRequest(sessionId, randomId(), draft, !snapshot && create ? cwd : undefined)
    try {
      await ctl.saveProjectWorkspace(scope, request)
      // Reached only on success. After a failure the draft stays, so the user can try again
      // without entering the folders anew.
      setEdited(undefined)
    } catch (cause) {
      // The error kept in the workspace's state comes before the one thrown, if there is one.
      tell(stateOf(ctl, host, sessionId)?.error ?? cause)
      // Fetches the computer's newer state but leaves the draft alone, so the two can be compared.
      if (changedElsewhere.test(errorMessage(cause))) load(ctl, host, sessionId)
    }
  }
  const reconcile = async () => {
    // While the folders can't be edited, the result is only checked and nothing is sent again.
    // `canRetry` asks once more at the time of the retry, as a session may have started running by
    // then.
    const options = { retry: isEditable, canRetry: () => mayRetry.current }
    // A failed check counts as not settled, and the draft is kept.
    const settled = await ctl.reconcileProjectWorkspace(scope, options).catch(() => null)
    if (settled) setEdited(undefined)
  }
  // Drops draft, error and open entry without asking, then reads the computer's state.
  const reload = () => {
    setEdited(undefined)
    setError(undefined)
    endEntry()
    load(ctl, host, sessionId)
  }

  return (
    <Sheet
      title={`${tr('项目文件夹')} · ${folders.length}/${projectFoldersMax}`}
      close={onClose}
      actions={
        <>
          <Button
            size="tall"
            icon="plus"
            disabled={isLocked || isFull}
            onClick={() => {
              // A path that was pasted is where the picker starts.
              if (entry?.relocated) setEntry(undefined)
              // A relocation has been ended by now, so the picked folder is added and doesn't
              // replace the one that was to be moved.
              picking.open(true)
            }}
          >
            {tr('添加文件夹')}
          </Button>
          {phase === 'unknown' ? (
            <Button kind="primary" size="tall" disabled={!isOnline} onClick={() => void reconcile()}>
              {isEditable ? tr('核对并恢复保存') : tr('核对保存结果')}
            </Button>
          ) : (
            <Button
              kind="primary"
              size="tall"
              busy={phase === 'saving'}
              disabled={phase !== 'saving' && (isLocked || stale || (!edited && snapshot !== undefined))}
              onClick={() => void save()}
            >
              {tr('保存')}
            </Button>
          )}
        </>
      }
    >
      {entry && (
        <PathEntry
          path={entry.path}
          disabled={isLocked}
          canApply={!isLocked && (entry.relocated !== undefined || !isFull)}
          onType={(path) => setEntry({ ...entry, path })}
          onApply={() => apply(entry.path)}
          onBrowse={entry.relocated && (() => picking.open(true))}
          onCancel={endEntry}
        />
      )}
      <div className={styles.rows}>
        <Row icon="laptop" title={hostName} note={tr('所属电脑')} />
      </div>
      <p className={styles.note}>{tr('所有文件夹平级，AI会按任务选择使用')}</p>
      <FolderRows
        folders={folders}
        snapshot={snapshot}
        locked={isLocked}
        onRelocate={(folder) => {
          // Clears the error of an earlier path and starts from the present one. Relocating is
          // possible even when the list is full, since it adds no folder.
          setError(undefined)
          setEntry({ relocated: folder, path: folder.path })
        }}
        onRemove={(folder) => edit(folders.filter((other) => other !== folder))}
      />
      <ProjectStatus
        state={state}
        isOnline={isOnline}
        isEditable={isEditable}
        isStale={stale}
        isDirty={edited !== undefined}
        error={error}
      />
      <div className={styles.buttons}>
        <Button
          size="small"
          disabled={isLocked}
          onClick={() => setEntry(entry && !entry.relocated ? undefined : { path: '' })}
        >
          {tr('粘贴路径')}
        </Button>
        <Button size="small" icon="refresh" disabled={!isOnline || isUnsettled} onClick={reload}>
          {tr('重新读取')}
        </Button>
      </div>
      <Opened over={picking}>
        {(_, close) => (
          <FileBrowserPage
            ctl={ctl}
            computerId={host}
            defaultCwd={entry?.path || (folders.length === 1 ? folders[0]!.path : '')}
            pickLabel={tr('添加此目录')}
            onStart={(path) => void (apply(path) && close())}
            onCancel={close}
          />
        )}
      </Opened>
    </Sheet>
  )
}

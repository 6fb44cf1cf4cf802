/*
 * Shows the folders of one computer, to pick one for a conversation or another use, or to move
 * files. `RemoteFileBrowser` settles which computer and account are meant, and `FolderPage` joins
 * two stores for them: `RemoteFolder` knows the place and its listing, `Transfers` the file under
 * way and its messages. Steps that wait for the computer note the target folder first and compare
 * it afterwards, because the user may walk on meanwhile.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { chooseFiles } from '#platform/browserFiles.ts'
import { errorMessage } from '#relay/errors.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import { useTransferQuestion } from '../useTransferQuestion.ts'
import { DeleteEntrySheet } from './DeleteEntrySheet.tsx'
import { FolderList } from './FolderList.tsx'
import { drivesPath, entryPath } from './listing.ts'
import { PathBar } from './PathBar.tsx'
import styles from './RemoteFileBrowser.module.css'
import { RemoteFolder } from './RemoteFolder.ts'
import { ReplaceFileSheet } from './ReplaceFileSheet.tsx'
import { Transfers } from './Transfers.ts'
import { TransferToast } from './TransferToast.tsx'

const refreshMs = 30_000

interface Props {
  ctl: MultiNodeController
  /** Empty for the selected computer. */
  computerId: string
  /** The folder that is listed first; empty for the user's own. */
  defaultCwd: string
  /** Moves files only; no folder is chosen. */
  browseOnly?: boolean
  /** What the chosen folder is for; files are only shown then. */
  pickLabel?: string
  onCancel: () => void
  /** Gets the chosen folder. */
  onStart?: (path: string) => void
}

/** Walks the folders of a computer, to choose one or to move files. */
export function RemoteFileBrowser(props: Props) {
  const { ctl, computerId } = props
  const host = useController(ctl, (ctl) => computerId || ctl.host || '')
  const account = useController(ctl, accountKeyOf)
  // Another account or computer gives another key, which mounts the page afresh, so no path,
  // listing or transfer carries over. JSON keeps the two parts apart: 'a' with 'bc' and 'ab' with
  // 'c' would both read 'abc' if simply joined.
  return <FolderPage key={JSON.stringify([account, host])} {...props} host={host} />
}

function openComputer(ctl: MultiNodeController, host: string) {
  return {
    folder: new RemoteFolder(computerOf(ctl, host).command),
    transfers: new Transfers(ctl, host),
  }
}

/**
 * The path is fixed when the question opens, so the answer still means that entry if the listing
 * changes behind it.
 */
interface Doomed {
  name: string
  path: string
  dir: boolean
}

function FolderPage(props: Props & { host: string }) {
  const { ctl, host, defaultCwd, browseOnly, pickLabel, onCancel, onStart } = props
  const tr = useTr()
  // The initialiser runs once per mount, so both stores last as long as the page; a new pair comes
  // with a new key.
  const [{ folder, transfers }] = useState(() => openComputer(ctl, host))
  const { path, listing, reading, error } = useStore(folder)
  const { toast, isBusy } = useStore(transfers)
  /** The name of the new folder, while one is being made. */
  const [newName, setNewName] = useState<string>()
  const [isMaking, setMaking] = useState(false)
  const deleting = useOver<Doomed>()
  const [isStarting, setStarting] = useState(false)
  const isThere = useController(ctl, (ctl) => ctl.reachOf(host) === 'there')

  const askAndLeave = useTransferQuestion(isBusy)
  // Returns the function that ends the transfers: on unmount it makes `shouldAbort` true and
  // withdraws an open question about replacing a file.
  useEffect(() => transfers.start(), [transfers])
  // A start folder that becomes known later begins again here; the store ignores it once the user
  // has typed or opened something.
  useEffect(() => folder.begin(defaultCwd), [folder, defaultCwd])
  // Tries again when the computer comes back within reach. This does nothing unless the last error
  // was about listing a folder.
  useEffect(() => {
    if (isThere) folder.retry()
  }, [folder, isThere])
  // Repeated attempts are for a page that has nothing to show yet. With an older listing in sight,
  // the effect above and the user's next tap do the work.
  useRetries(isThere && !listing && error !== undefined, () => folder.retry())
  // What couldn't be deleted stays told until the user goes on.
  useVisiblePolling(() => folder.refresh(), refreshMs, isThere && error?.isUnread !== false)

  const open = (wanted: string) => {
    setNewName(undefined)
    void folder.open(wanted)
  }
  const make = async (name: string) => {
    // Noted before waiting, since `folder.target` follows the path field and may be another folder
    // by the time the answer comes.
    const { target } = folder
    setMaking(true)
    try {
      const made = await folder.make(name)
      // Whoever went on meanwhile stays where they are.
      const isHere = folder.target === target
      // After a move, the name field may be a new one opened in another folder, which must not be
      // closed from here.
      if (isHere) setNewName(undefined)
      // The path may be undefined even on success, when the computer names none. A failure is told
      // in the toast and returns undefined altogether, so callers can tell the two apart.
      return { path: made, isHere }
    } catch (cause) {
      transfers.tell(tr('新建失败：') + tr(errorMessage(cause)))
    } finally {
      setMaking(false)
    }
  }
  const start = async () => {
    const { target } = folder
    const name = newName?.trim()
    setStarting(true)
    // A name that is still typed is made first: in '/home' with ' 发票 ' the choice becomes
    // '/home/发票'. A blank name counts as none and leaves the shown folder. If making fails, `made`
    // is undefined and nothing starts; if it works without a path, the parent folder is taken.
    const made = name ? await make(name) : { path: target }
    setStarting(false)
    // Whoever left meanwhile has given it up.
    if (made && !transfers.shouldAbort()) onStart?.(made.path ?? target)
  }
  const upload = async () => {
    // The file goes where the user was on tapping the button, even if the path changes while the
    // file chooser is open.
    const { target } = folder
    const [file] = await chooseFiles()
    // An upload that was refused, too large or failed doesn't give true, so the list is left
    // alone.
    if (!file || !(await transfers.upload(file, target))) return
    // Whoever went on meanwhile stays where they are.
    if (folder.target !== target) return
    // The folder in sight is listed again in place. A path that was typed but not opened has no
    // listing yet, so it is opened.
    await (target === listing?.path ? folder.refresh() : folder.open(target))
  }

  const isNowhere = !path.trim() || path.trim() === drivesPath
  // Whoever has tapped a folder means that one, which the path field doesn't show yet.
  const isOnTheWay = reading !== undefined && reading !== path
  const [title, note] = browseOnly
    ? [tr('文件收发'), tr('点文件下载 · 可上传 / 新建文件夹')]
    : pickLabel
      ? [tr('选择工作目录'), tr('浏览并选定一个目录')]
      : [tr('新建对话'), tr('选择工作目录')]
  return (
    <div className={styles.page}>
      <PageHeader title={title} note={note} onBack={onCancel} />
      <div className={styles.content}>
        <PathBar host={host} path={path} onType={(typed) => folder.type(typed)} onOpen={open} />
        <FolderList
          listing={listing}
          isLoading={reading !== undefined}
          error={error}
          onOpen={open}
          newFolder={{
            name: newName,
            isPossible: !isNowhere,
            isMaking,
            onChange: setNewName,
            // Unlike `start`, this goes on into the new folder, provided its path is known and the
            // user hasn't gone elsewhere.
            onMake: async (name) => {
              const made = await make(name)
              if (made?.path && made.isHere) open(made.path)
            },
          }}
          files={
            pickLabel
              ? undefined
              : {
                  isBusy,
                  // Nothing waits here: progress and failure both reach the user through the
                  // toast.
                  onDownload: (file) => void transfers.download(file),
                  onDelete: (entry) =>
                    listing && deleting.open({ ...entry, path: entryPath(listing, entry.name) }),
                }
          }
        />
      </div>
      <div className={styles.bottom}>
        {toast && <TransferToast {...toast} />}
        <div className={styles.actions}>
          {!pickLabel && (
            <Button
              size="tall"
              icon="upload"
              title={tr('从手机上传一个文件到此目录')}
              disabled={isNowhere || isOnTheWay || isBusy}
              onClick={() => void upload()}
            >
              {tr('上传文件')}
            </Button>
          )}
          {browseOnly ? (
            <Button kind="primary" size="tall" onClick={() => askAndLeave(onCancel)}>
              {tr('完成')}
            </Button>
          ) : (
            <Button
              kind="primary"
              size="tall"
              busy={isStarting}
              // The folder that is being made is the next one to be shown.
              disabled={isNowhere || isOnTheWay || isMaking}
              onClick={() => void start()}
            >
              {pickLabel ?? tr('在此目录开始对话')}
            </Button>
          )}
        </div>
      </div>
      <Opened over={deleting}>
        {(doomed, close) => (
          <DeleteEntrySheet {...doomed} onDelete={(mode) => folder.delete(doomed.path, mode)} close={close} />
        )}
      </Opened>
      <Opened over={transfers.replacing}>
        {({ agree, ...replaced }, close) => (
          <ReplaceFileSheet {...replaced} onReplace={agree} close={close} />
        )}
      </Opened>
    </div>
  )
}

/*
 * Draws a comment's file as a button, either as a row with a badge or as a label over a picture,
 * and runs the given action on a tap. Both buttons take their behaviour from one hook, which joins
 * two signs of being busy: the action itself and a download of the same file in the shared list.
 * If the action fails, the hook hands back a message whose retry button starts the same action
 * again.
 */
import { useState } from 'react'
import { FileTrouble } from '#files/phone/FileTrouble.ts'
import { useDownload } from '#files/phone/useDownload.ts'
import { errorMessage } from '#relay/errors.ts'
import { fileBadgeOf } from '#shared/files/fileBadge.ts'
import { formatSizeCeil } from '#shared/text/sizes.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useStore } from '#ui/useStore.ts'
import type { CommentFile } from '../records/comment.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import styles from './FileAction.module.css'
import { downloadKey } from './FileClient.ts'

interface Props {
  file: Pick<CommentFile, 'fileId' | 'name' | 'size'>
  /** Opens or saves it. */
  run: () => Promise<unknown>
}

/** A file by its name; a tap opens it. */
export function FileButton({ file, run }: Props) {
  const tr = useWorkbenchTr()
  const { act, isBusy, trouble } = useFileAction(file, run)
  const { name, size } = file
  const badge = fileBadgeOf(name)
  return (
    <>
      <button
        type="button"
        className={styles.file}
        aria-label={`${tr('打开文件')} ${name}`}
        disabled={isBusy}
        data-once
        onClick={act}
      >
        <span className={styles.badge} style={{ backgroundColor: badge.color }}>
          {badge.label}
        </span>
        <span className={styles.about}>
          <span className={styles.name}>{name}</span>
          {size > 0 && <span className={styles.size}>{formatSizeCeil(size)}</span>}
        </span>
        {isBusy ? <Spinner size={16} /> : <Icon name="download" size={16} full />}
      </button>
      {trouble}
    </>
  )
}

/** Saves a picture; lies over its corner. */
export function DownloadBadge({ file, run }: Props) {
  const tr = useWorkbenchTr()
  const { act, isBusy, trouble } = useFileAction(file, run)
  const { name } = file
  // Unlike the row above, which leaves out a size of 0, this one puts the size into the label, the
  // tooltip and the text whatever it is.
  const size = formatSizeCeil(file.size)
  return (
    <>
      <button
        type="button"
        className={styles.download}
        aria-label={`${tr('下载')} ${name} (${size})`}
        title={`${name} · ${size}`}
        disabled={isBusy}
        data-once
        onClick={act}
      >
        <span>{name}</span>
        <span>{`· ${size}`}</span>
        {isBusy ? <Spinner size={16} /> : <Icon name="download" size={16} full />}
      </button>
      {trouble}
    </>
  )
}

/** Does one thing at a time, and says what went wrong. */
function useFileAction({ fileId, name }: Props['file'], run: () => Promise<unknown>) {
  const tr = useWorkbenchTr()
  // The download is looked up by the file's id, so a button also shows as busy when the same file
  // was started from another place.
  const isComing = useDownload(downloadKey(fileId)) !== undefined
  // Covers what the download list doesn't know of, such as the time that an action takes to open
  // something.
  const [isActing, setIsActing] = useState(false)
  // Made in the initializer, so one instance lasts as long as the component and the store
  // subscription below doesn't change with each render.
  const [trouble] = useState(() => new FileTrouble())
  const { text } = useStore(trouble)
  const attempt = async () => {
    setIsActing(true)
    // Takes away the message of an earlier attempt before the next one begins.
    trouble.tell(undefined, name)
    try {
      await run()
    } catch (error) {
      // The error ends here and isn't thrown on, so the line after the block still frees the
      // button. An error without words of its own gets the general text.
      trouble.tell(errorMessage(error) || tr('附件加载失败'), name)
    }
    setIsActing(false)
  }
  const act = () => void attempt()
  // Without a text, `trouble` is falsy and the buttons draw nothing below themselves.
  return { act, isBusy: isComing || isActing, trouble: text && <FileProblem text={text} onRetry={act} /> }
}

export function FileProblem({ text, onRetry }: { text: string; onRetry: () => void }) {
  const tr = useWorkbenchTr()
  return (
    <p role="alert" className={styles.trouble}>
      {text}
      <Button kind="text" size="small" onClick={onRetry}>
        {tr('重试')}
      </Button>
    </p>
  )
}

/*
 * Shows a card for each upload to this drive and for each running download, and tells screen
 * readers when the uploads are through. Uploads and downloads come from two stores of the drive
 * and are drawn by the same `TransferCard`. A failed upload stays as a card with its error until
 * it is retried or dismissed.
 */
import { type ReactNode, useEffect, useId, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { announce } from '#ui/announce.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { useStore } from '#ui/useStore.ts'
import type { Drive } from '../files/openDrive.ts'
import type { DriveUploadProgress } from '../uploads/DriveUploads.ts'
import { DriveFileTile } from './DriveTile.tsx'
import { MiddleCut } from './MiddleCut.tsx'
import styles from './Transfers.module.css'

/** Files on their way to this drive, or from it to the phone. */
export function Transfers({ drive }: { drive: Drive }) {
  const tr = useTr()
  const { uploads } = useStore(drive.uploads)
  const { running } = useStore(drive.downloads)
  // The store may hold uploads to other places as well. In the user's own drive both sides are
  // undefined, which matches too.
  const here = uploads.filter(({ place }) => place.conv === drive.conv)
  useEndTold(here)
  // Failed uploads sort to the front: a failed `other` against a running `one` gives 1 - 0, which
  // puts `other` first. Equal ones keep their order, as the sort is stable.
  return (
    <>
      {[...here]
        // The buttons of those that failed stay in their place while others end.
        .sort((one, other) => Number(other.phase === 'failed') - Number(one.phase === 'failed'))
        .map((upload) => (
          <UploadCard key={upload.key} upload={upload} uploads={drive.uploads} />
        ))}
      {running.map(({ key, name, percent }) => (
        <TransferCard key={key} name={name} frac={percent / 100} state={`${tr('正在下载')} ${percent}%`} />
      ))}
    </>
  )
}

/** The cards go without a word once all has arrived. */
function useEndTold(uploads: readonly DriveUploadProgress[]) {
  const tr = useTr()
  // Holds what the last run of the effect saw. A ref, since changing it must not draw anything.
  const wasSending = useRef(false)
  const isSending = uploads.some(({ phase }) => phase !== 'failed')
  const isDone = uploads.length === 0
  // The ref is read before it is set. One upload that ends goes from sending to an empty list and
  // is announced. One that fails sets the ref to false, so dismissing its card later empties the
  // list in silence.
  useEffect(() => {
    if (wasSending.current && isDone) announce(tr('上传完成'))
    wasSending.current = isSending
  }, [isDone, isSending, tr])
}

function UploadCard({ upload, uploads }: { upload: DriveUploadProgress; uploads: Drive['uploads'] }) {
  const tr = useTr()
  const nameId = useId()
  const { error, frac, isGone, key, name, phase } = upload
  // Rounded down, so 0.999 still reads 99% and 100% stands only for a full count. While hashing,
  // words replace the number, though the bar still moves by `frac`.
  if (phase !== 'failed') {
    const isHashing = phase === 'hash'
    const state = isHashing ? tr('校验中') : `${Math.floor(frac * 100)}%`
    return <TransferCard name={name} frac={frac} state={state} isQuiet={isHashing} />
  }
  // With `isGone` there is no retry, and closing the card is all that is left. The error takes the
  // place of the progress bar.
  return (
    <TransferCard nameId={nameId} name={name} trouble={error}>
      {!isGone && (
        <Button size="small" aria-describedby={nameId} onClick={() => uploads.retry(key)}>
          {tr('重试')}
        </Button>
      )}
      <IconButton
        icon="close"
        size={14}
        tone="dim"
        label={tr('关闭')}
        aria-describedby={nameId}
        onClick={() => uploads.dismiss(key)}
      />
    </TransferCard>
  )
}

interface Props {
  name: string
  /**
   * Needed only where the card has buttons that are described by the name.
   */
  nameId?: string
  /** How far it has got, from 0 to 1. */
  frac?: number
  state?: string
  /** Nothing is sent yet. */
  isQuiet?: boolean
  trouble?: string | undefined
  children?: ReactNode
}

/**
 * Tests `frac` against undefined, so an upload at 0 already has its bar, while a failed one has
 * none.
 */
function TransferCard({ name, nameId, frac, state, isQuiet, trouble, children }: Props) {
  return (
    <div className={styles.card} data-quiet={isQuiet || undefined}>
      <DriveFileTile name={name} />
      <div className={styles.text}>
        <div className={styles.line}>
          <MiddleCut id={nameId} name={name} />
          {state && <span className={styles.state}>{state}</span>}
        </div>
        {frac !== undefined && <progress className={styles.bar} value={frac} aria-label={name} />}
        {trouble && (
          <p className={styles.trouble} role="alert">
            {trouble}
          </p>
        )}
      </div>
      {children}
    </div>
  )
}

/*
 * Shows the files of a user or a group and ties the open drive to the header, the back step and
 * the buttons of whatever surrounds it. The outer component picks the drive that fits the sign-in
 * and the group; the inner one draws it from the drive's stores for listing, selection and sheets.
 * Actions handed to the host open sheets on the drive's desk, so they hold only as long as that
 * drive and its files are on show.
 */
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { useBackQuestion } from '#ui/layers/leaving.ts'
import { useStore } from '#ui/useStore.ts'
import { type Drive, openDrive } from '../files/openDrive.ts'
import type { CloudScreenActions } from '../lists/CloudScreenActions.ts'
import styles from './CloudDriveScreen.module.css'
import { DriveNotice } from './DriveNotice.tsx'
import { DrivePlace } from './DrivePlace.tsx'
import { DriveSheets } from './DriveSheets.tsx'
import { SelectionBar } from './SelectionBar.tsx'
import { Transfers } from './Transfers.tsx'
import { DriveUsageCard, GroupUsageCard } from './UsageCards.tsx'
import { useScrollOfPlace } from './useScrollOfPlace.ts'

interface Host {
  /** With it the drive has a header of its own. */
  onBack?: () => void
  /** Stands above the files in place of that header. */
  head?: ReactNode
  /** Gets what the buttons around it do; nothing while there is nothing to be done. */
  bindActions?: (actions: CloudScreenActions | null) => void
}

interface Props extends Host {
  ctl: MultiNodeController
  /** Shows the files of this group in place of the user's own. */
  conv?: string
}

/** Files in the cloud: the user's own, or those of a group. */
export function CloudDriveScreen({ ctl, conv, ...host }: Props) {
  const signIn = useController(ctl, signedInTo)
  const [drive, setDrive] = useState(() => openDrive(ctl, conv))
  // Set during the render, so React starts over with the right drive before anything of the former
  // one is drawn. openDrive has to return a drive with this very signIn and conv, or the render
  // would repeat without end.
  if (drive.signIn !== signIn || drive.conv !== conv) setDrive(openDrive(ctl, conv))
  return <DriveScreen drive={drive} {...host} />
}

function DriveScreen({ drive, head, onBack, bindActions }: Host & { drive: Drive }) {
  const tr = useTr()
  const { conv, desk, listing, selection } = drive
  const { path, tab } = useStore(listing)
  const { isSelecting } = useStore(selection)
  const isFiles = tab === 'files'
  const scroller = useRef<HTMLDivElement>(null)
  // The place is spelled from the tab and the folder ids, as in files/f1/f2, so two folders of the
  // same name stay apart.
  const onScroll = useScrollOfPlace(scroller, [tab, ...path.map(({ id }) => id)].join('/'))

  useBackQuestion(isSelecting || !isFiles || path.length > 0, () => {
    // One step back undoes one thing, and a running selection comes before the folder or tab. The
    // state is read at that moment rather than taken from the last render.
    if (selection.snapshot().isSelecting) selection.end()
    else return !listing.goBack()
    return false
  })
  // Calls the host's latest function without making the effect depend on it; otherwise a host that
  // passes a new one at each render would be bound again each time.
  const bind = useEffectEvent((actions: CloudScreenActions | null) => bindActions?.(actions))
  useEffect(() => {
    if (!isFiles) return
    bind({
      create: () => desk.open({ kind: 'new' }),
      toggleAttach: () => {
        // Looked up at the tap, so the same bound action can both open and close the sheet.
        const { now } = desk.sheet.snapshot()
        if (now?.what.kind === 'attach') now.close()
        else desk.open({ kind: 'attach' })
      },
    })
    // Runs when the screen goes, the drive changes or the files tab is left, so the host never
    // keeps actions of a former drive.
    return () => bind(null)
  }, [desk, isFiles])

  const title = tr(conv !== undefined ? '群文件' : isFiles ? '云盘' : '回收站')
  return (
    <div className={styles.screen}>
      <div ref={scroller} className={styles.scroller} data-drive onScroll={onScroll}>
        {head}
        {onBack && (
          <PageHeader
            title={title}
            onBack={onBack}
            actions={
              isFiles && (
                <IconButton icon="plus" label={tr('新建')} onClick={() => desk.open({ kind: 'new' })} />
              )
            }
          />
        )}
        <div className={styles.content}>
          <Transfers drive={drive} />
          {isFiles &&
            (conv === undefined ? <DriveUsageCard drive={drive} /> : <GroupUsageCard drive={drive} />)}
          <DrivePlace drive={drive} />
        </div>
      </div>
      <div className={styles.foot}>
        <DriveNotice desk={desk} />
        {isSelecting && <SelectionBar drive={drive} />}
      </div>
      <DriveSheets drive={drive} />
    </div>
  )
}

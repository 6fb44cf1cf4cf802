import type { ReactNode } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { Strip } from '#ui/kit/Strip.tsx'
import { useStore } from '#ui/useStore.ts'
import { DraftChips } from '../compose/DraftChips.tsx'
import { Outbox } from '../compose/Outbox.tsx'
import type { WrittenMails } from '../compose/WrittenMails.ts'
import type { MailAccountRow } from '../engine/mailRecords.ts'
import styles from './FolderPage.module.css'
import { FolderTabs } from './FolderTabs.tsx'
import type { MailDesk } from './MailDesk.ts'
import { MailRows } from './MailRows.tsx'
import { MailSyncButton } from './MailSyncButton.tsx'
import type { OpenFolder } from './OpenFolder.ts'

interface Props {
  desk: MailDesk
  folder: OpenFolder
  written: WrittenMails
  account: MailAccountRow
  /** The accounts, where there is room beside the list. */
  accounts: ReactNode
  /** Missing where servers can't be entered by hand. */
  onSetServers: (() => void) | undefined
}

/** What there is of one account, with one of its folders open. */
export function FolderPage({ desk, folder, written, account, accounts, onSetServers }: Props) {
  const { hasSyncFailed, isSyncing, syncedAt } = useStore(folder)
  const { drafts } = useStore(written)
  return (
    <>
      <Strip>
        <MailSyncButton
          at={syncedAt}
          busy={isSyncing}
          failed={hasSyncFailed}
          refresh={() => void folder.refresh()}
        />
        <Progress folder={folder} />
        <DraftChips drafts={drafts} onOpen={(draft) => desk.write(account, draft)} />
      </Strip>
      <div className={styles.outbox}>
        <Outbox written={written} />
      </div>
      <div className={styles.workspace}>
        <div className={styles.ways}>
          <div className={styles.accounts}>{accounts}</div>
          <FolderTabs folder={folder} onOpen={desk.openFolder} />
        </div>
        <MailRows folder={folder} onOpen={(row) => desk.openMail(account, row)} onSetServers={onSetServers} />
      </div>
    </>
  )
}

/** How much of the mail has come. It comes and goes, so it takes no line from the mails below. */
function Progress({ folder }: { folder: OpenFolder }) {
  const tr = useTr()
  const progress = useStore(folder, (view) => view.progress)
  if (!progress) return null
  const { available, loaded, total } = progress
  const latest = fillPlaceholders(tr('最近 {count} 封，邮箱共 {available} 封'), { count: total, available })
  return (
    <span role="status" className={styles.progress}>
      {fillPlaceholders(tr('已获取 {loaded} / {total} 封'), { loaded, total })}
      {available > total && ` · ${latest}`}
    </span>
  )
}

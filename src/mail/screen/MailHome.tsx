/*
 * Lays out the main mail screen: a header to switch accounts and begin a mail, and below it either
 * the open folder or the reason why no account can be shown. It draws from two stores, the account
 * list and the desk, and passes what the user does back to them or to the owner's callbacks. Touch
 * handlers on the page element turn a pull from its top into a refresh of the folder.
 */
import { type ReactNode, type TouchEvent, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { useStore } from '#ui/useStore.ts'
import type { MailAccountRow } from '../engine/mailRecords.ts'
import { pullToRefreshReached } from '../reader/mailTexts.ts'
import { DesktopHint } from '../setup/DesktopHint.tsx'
import { AccountOptions, mailAccountDisplayName } from './AccountOptions.tsx'
import { FolderPage } from './FolderPage.tsx'
import type { MailDesk } from './MailDesk.ts'
import styles from './MailHome.module.css'
import { Trouble, Waiting } from './States.tsx'

interface Props {
  ctl: MultiNodeController
  desk: MailDesk
  isSheetOpen: boolean
  onBack: () => void
  onChooseAccount: () => void
  /** Opens the form of an account, or an empty one. */
  onEditAccount: (account?: MailAccountRow) => void
}

/** The list of mails, with the ways to other accounts and folders. */
export function MailHome({ ctl, desk, isSheetOpen, onBack, onChooseAccount, onEditAccount }: Props) {
  const tr = useTr()
  const { accounts, canEnterServers, error, selected } = useStore(desk.accounts)
  // The desk listens to the account list and replaces folder and written in one change when the
  // selection moves to another account. The branch below still asks for the account too, since a
  // folder can be there while the list is empty.
  const { folder, written } = useStore(desk)
  // It stays selected while the list is said to be empty for some trouble.
  const account = accounts?.length ? selected : undefined
  // Without a folder a pull does nothing; the way to read the accounts again is then the retry
  // button in NoAccount.
  const pull = usePull(() => void folder?.refresh())
  return (
    <div className={styles.page} {...pull}>
      <PageHeader
        title={tr('邮箱')}
        onBack={onBack}
        note={
          account && (
            <button
              type="button"
              className={styles.account}
              aria-label={`${tr('切换邮箱')} · ${mailAccountDisplayName(account)}`}
              onClick={onChooseAccount}
            >
              <span>{mailAccountDisplayName(account)}</span>
              <Icon name="chevronDown" size={14} />
            </button>
          )
        }
        actions={
          <IconButton
            icon="squarePencil"
            label={tr('写邮件')}
            disabled={!account}
            onClick={() => account && desk.write(account)}
          />
        }
      />
      <div className={styles.content}>
        {error && accounts && accounts.length > 0 && (
          <div className={styles.notice}>
            <Notice tone="warning">{error}</Notice>
          </div>
        )}
        {folder && written && account ? (
          <FolderPage
            desk={desk}
            folder={folder}
            written={written}
            account={account}
            accounts={<AccountOptions accounts={desk.accounts} onEdit={onEditAccount} />}
            onSetServers={canEnterServers ? () => onEditAccount(account) : undefined}
          />
        ) : (
          <NoAccount desk={desk} onAdd={() => onEditAccount()} />
        )}
        {error && !isSheetOpen && <DesktopHint ctl={ctl} canEnterServers={canEnterServers} />}
      </div>
    </div>
  )
}

/**
 * The order of the cases matters. No accounts at all means that no answer has come, an error means
 * that the list could not be told, and only without either is the user invited to add a mailbox.
 * When the first read fails with an error to show, AccountList stores an empty list beside it,
 * which is what moves this from waiting to the error.
 */
function NoAccount({ desk, onAdd }: { desk: MailDesk; onAdd: () => void }): ReactNode {
  const tr = useTr()
  const { accounts, canEnterServers, error } = useStore(desk.accounts)
  if (!accounts) return <Waiting>{tr('正在读取邮箱账号…')}</Waiting>
  if (error) {
    return (
      <Trouble title={tr('读取邮箱账号失败')} error={error} onRetry={() => void desk.accounts.reload()}>
        {canEnterServers && <Button onClick={onAdd}>{tr('手动设置收发服务器')}</Button>}
      </Trouble>
    )
  }
  const text = (
    <>
      {tr('还没有邮箱账号')}
      <br />
      {tr('添加邮箱后，账号配置会随 Pemberlo 账号同步，各端独立访问邮箱。')}
    </>
  )
  return <EmptyState scene="message" text={text} action={{ label: tr('添加邮箱'), onClick: onAdd }} />
}

/** Handlers of a page that is read anew when a finger pulls it down from its very top. */
function usePull(refresh: () => void) {
  // A ref and not state, because the start of a touch matters only to its end and needs no new
  // render. Undefined means that this touch can't refresh.
  const startY = useRef<number>(undefined)
  return {
    onTouchStart({ currentTarget, touches }: TouchEvent) {
      // Up to 2 pixels of scrolling still count as the top: at 1.5 the pull is armed, at 3 it is
      // not. Starting further down also clears what an earlier touch left here.
      startY.current = currentTarget.scrollTop <= 2 ? touches[0]!.clientY : undefined
    },
    onTouchEnd({ currentTarget, changedTouches }: TouchEvent) {
      if (startY.current === undefined) return
      // A lifted finger is no longer in touches when the touch ends, only in changedTouches.
      const currentY = changedTouches[0]!.clientY
      const { scrollTop } = currentTarget
      // The scroll offset is taken again here, for the page may have moved since the touch began.
      if (pullToRefreshReached({ scrollTop, startY: startY.current, currentY })) refresh()
    },
  }
}

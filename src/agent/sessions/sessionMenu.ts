/*
 * Builds the menu of one session. Pinning and sharing act at once, while renaming, promoting and
 * deleting only hand a task to onTask, so nothing is changed until its receiver acts on it.
 */
import { errorMessage } from '#relay/errors.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import type { Translate } from '#shared/text/translate.ts'
import type { MenuItem } from '#ui/kit/Menu.tsx'
import { showToast } from '#ui/layers/toast.ts'
import type { SessionBook } from './list/SessionBook.ts'
import type { SessionListRow } from './rows/sessionListRow.ts'
import type { SessionTask } from './SessionTaskSheet.tsx'
import { shareSession } from './shareConversationLink.ts'

interface Parts {
  tr: Translate
  book: SessionBook
  session: SessionListRow
  onTask: (task: SessionTask) => void
}

/** What can be done with a session. */
export function sessionMenu({ tr, book, session, onTask }: Parts): MenuItem[] {
  const { ctl, device } = book.host
  // The menu item drops this promise, so a failure has to be caught here and told in a toast, or
  // it would end as an unhandled rejection.
  const pin = () =>
    book.actions.togglePin(session).catch((error: unknown) => showToast(tr(errorMessage(error))))
  return [
    { label: tr(session.pinnedAt ? '取消置顶' : '置顶'), icon: 'pin', onSelect: () => void pin() },
    { label: tr('重命名对话'), icon: 'pencil', onSelect: () => onTask({ kind: 'rename', session }) },
    // An assistant in the cloud has no such links.
    ...(isCloudHostId(device)
      ? []
      : [
          {
            label: tr('分享对话'),
            icon: 'share',
            // The promise can be dropped, since shareSession catches a failed share and tells of
            // it itself.
            onSelect: () => void shareSession(ctl, session.id, device),
          } as const,
        ]),
    {
      label: tr('添加为 AI 同事'),
      icon: 'userPlus',
      onSelect: () => onTask({ kind: 'promote', session }),
    },
    {
      label: tr('删除对话'),
      icon: 'trash',
      danger: true,
      onSelect: () => onTask({ kind: 'delete', session }),
    },
  ]
}

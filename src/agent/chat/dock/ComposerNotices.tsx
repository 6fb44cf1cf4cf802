import { useTr } from '#i18n/locale.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { DockNote } from './DockNote.tsx'
import { draftWarning } from './draftWarning.ts'

/** What has to be said to the one who writes. A tap on the short note takes it away. */
export function ComposerNotices({ chat }: { chat: ConversationCoordinator }) {
  const tr = useTr()
  const { screen, composer, progress } = useStore(chat.notices)
  const unsafe = useStore(chat.draft, draftWarning)
  const failed = useStore(chat.draft, ({ files }) => files?.find(({ error }) => error))
  const sendWhenUploaded = useStore(chat.draft, ({ sendWhenUploaded }) => sendWhenUploaded)
  const warning =
    composer || (failed?.error && `${failed.name} · ${tr(failed.error)}`) || (unsafe && tr(unsafe))
  return (
    <>
      {screen && (
        <DockNote>
          <button type="button" title={tr('关闭')} onClick={() => chat.notices.screen(undefined)}>
            {screen}
          </button>
        </DockNote>
      )}
      {(progress || sendWhenUploaded) && (
        <DockNote>{progress || tr('附件还在上传,传完就自动发出去')}</DockNote>
      )}
      {warning && <DockNote alarming>{warning}</DockNote>}
    </>
  )
}

import { useTr } from '#i18n/locale.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { DockNote } from './DockNote.tsx'

/** What has to be said to the one who writes. A tap on the short note takes it away. */
export function ComposerNotices({ chat }: { chat: ConversationCoordinator }) {
  const tr = useTr()
  const { screen, composer, progress } = useStore(chat.notices)
  const isUnsafe = useStore(chat.draft, ({ isUnsafe }) => isUnsafe)
  const areImagesUnsafe = useStore(chat.draft, ({ areImagesUnsafe }) => areImagesUnsafe)
  const failed = useStore(chat.draft, ({ files }) => files?.find(({ error }) => error))
  const sendWhenUploaded = useStore(chat.draft, ({ sendWhenUploaded }) => sendWhenUploaded)
  const warning =
    composer ||
    (failed?.error && `${failed.name} · ${tr(failed.error)}`) ||
    (isUnsafe && tr('手机存不下这份草稿，离开对话前请先发送')) ||
    (areImagesUnsafe && tr('图片草稿超过本地保存预算，离开对话前请先发送'))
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

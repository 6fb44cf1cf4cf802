/*
 * Chooses how a file presented in a reply is shown: a reference card, a picture, a sound or a
 * plain file card. The file card doubles as the fallback for pictures and sounds. The reference
 * card offers a download only for zip archives and otherwise points to the computer; its progress
 * and its failures come from the shared downloads and a FileTrouble of its own.
 */
import { useContext, useState } from 'react'
import { downloads } from '#files/phone/Downloads.ts'
import { FileTrouble } from '#files/phone/FileTrouble.ts'
import { useDownload } from '#files/phone/useDownload.ts'
import { useTr } from '#i18n/locale.ts'
import { HostDocumentContext } from '#markdown/HostDocumentContext.ts'
import { errorMessage } from '#relay/errors.ts'
import { audioNamePattern, imageMimeOf } from '#shared/files/mediaTypes.ts'
import { attachmentDisplayName } from '#shared/transcript/attachments/attachments.ts'
import type { PresentedMedia as Media } from '#shared/transcript/attachments/mediaLines.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import { HostFileAttachmentCard } from '../attachments/HostFileAttachmentCard.tsx'
import { cards } from '../cards.ts'
import { SessionMediaZipContext } from '../contexts.ts'
import { ChatImage } from './ChatImage.tsx'
import styles from './mediaCards.module.css'

/** A file of the computer that a reply presents: seen or heard where that can be, else a card that opens it. */
export function PresentedMedia({ media }: { media: Media }) {
  const { path, kind, formatted, sizeLabel } = media
  // Comes before the kind is looked at, so a formatted picture or sound also gets the reference
  // card.
  if (formatted) return <MediaReferenceCard path={path} size={sizeLabel} />
  const file = <HostFileAttachmentCard path={path} player={false} />
  // The picture carries no bytes of its own, only the path by which they are fetched.
  if (kind === 'image') {
    return <ChatImage img={{ mediaType: imageMimeOf(path), dataBase64: '', path }} fallback={file} />
  }
  // A sound is recognised by its path, not by kind, so any kind other than image can end up here.
  return audioNamePattern.test(path) ? <cards.sound path={path} fallback={file} /> : file
}

/** What the assistant names in bold: a file that stays there, or media that it has packed. */
function MediaReferenceCard({ path, size }: { path: string; size?: string }) {
  const tr = useTr()
  const download = useContext(SessionMediaZipContext)
  // Falls back to the path, so that there is a key even without the document context. The save
  // below uses the same one, which is what makes the button show as busy.
  const key = useContext(HostDocumentContext)?.keyOf(path) ?? path
  const isRunning = useDownload(key) !== undefined
  const [trouble] = useState(() => new FileTrouble())
  const { text: problem } = useStore(trouble)
  const name = attachmentDisplayName(path)
  const save = async () => {
    // Clears the message of an earlier attempt before the new one starts.
    trouble.tell(undefined, name)
    await downloads
      .bring({ key, name }, async () => download?.(path))
      .catch((error) => trouble.tell(tr('下载失败：') + tr(errorMessage(error)), name))
  }
  // The ending is compared without regard to case: photos.ZIP gets the button, photos.tar gets the
  // hint. Without a download function a zip gets the hint too.
  return (
    <section className={styles.card}>
      <p className={styles.reference}>
        <b>{name}</b> {size}
        <bdi dir="ltr">{path}</bdi>
      </p>
      {download && /\.zip$/i.test(path) ? (
        <Button size="small" busy={isRunning} onClick={() => void save()}>
          {isRunning ? tr('下载中…') : tr('保存')}
        </Button>
      ) : (
        <p className={styles.hint}>{tr('请在生成文件的电脑上打开')}</p>
      )}
      {problem && (
        <p role="alert" className={styles.problem}>
          {problem}
        </p>
      )}
    </section>
  )
}

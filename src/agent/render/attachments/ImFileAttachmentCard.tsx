/*
 * Draws a chat file as a card that can preview, save, share and cancel, and puts a thumbnail
 * before it when the name is that of a picture. ChatFile builds the road; a tap goes through
 * `open`, which looks up the facts and then previews or saves. Downloads run through the shared
 * `downloads`, which supplies progress and the abort signal. The preview's own save and share
 * buttons call `file.bring` directly.
 */
import { useContext } from 'react'
import { knownAccount } from '#account/knownAccount.ts'
import { downloads } from '#files/phone/Downloads.ts'
import { isToastedSaveError } from '#files/phone/photoSaveError.ts'
import { saveToDevice } from '#files/phone/saveToDevice.ts'
import { shareFile } from '#files/phone/shareFile.ts'
import { FilePreviewScreen } from '#files/preview/FilePreviewScreen.tsx'
import { docBytesFor } from '#files/relay/chatFiles.ts'
import { ChatFileGone, downloadChatFile } from '#files/relay/downloadChatFile.ts'
import { readImFilesIndex } from '#files/relay/downloadedFiles.ts'
import { imFileInfo } from '#files/relay/imFileInfo.ts'
import { useTr } from '#i18n/locale.ts'
import { chatPicture } from '#media/cards/chatPictures.ts'
import { FileCard } from '#media/cards/FileCard.tsx'
import { fileTransferState } from '#media/cards/fileTransferState.ts'
import { errorMessage } from '#relay/errors.ts'
import { imageExtPattern } from '#shared/files/mediaTypes.ts'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { type Account, ChatCtlContext } from '../contexts.ts'
import type { FileRoad } from './AttachedFile.ts'
import { AttachmentImageThumb } from './AttachmentImageThumb.tsx'
import { attachmentSizeLabel } from './attachmentSizeLabel.ts'
import { FileNote } from './FileNote.tsx'
import { useAttachedFile } from './useAttachedFile.ts'

interface Props {
  fileId: string
  name: string
}

/** A file that came from a chat, or was sent to one. */
export function ImFileAttachmentCard({ fileId, name }: Props) {
  const ctl = useContext(ChatCtlContext)
  // Without an account there is nothing to load from, so the card only names the file and a tap
  // does nothing.
  if (!ctl) return <FileCard name={name} size={0} state="not" meta="" caption={null} onOpen={() => {}} />
  const card = <ChatFile ctl={ctl} fileId={fileId} name={name} />
  return imageExtPattern.test(name) ? (
    <AttachmentImageThumb picture={chatPicture(ctl, fileId, name)} name={name} fallback={card} />
  ) : (
    card
  )
}

function ChatFile({ ctl, fileId, name }: Props & { ctl: Account }) {
  const tr = useTr()
  const previewing = useOver()
  const account = knownAccount(ctl)
  // One key serves the download, its cancelling and the preview. Two cards of file `abc` both use
  // `im:abc`, so while one download is listed, `open` ignores taps on either card.
  const key = `im:${fileId}`

  // The road mentions `file`, which is declared further down. That works because `bring` runs only
  // after drawing, when `file` has its value; reading it while the road is built would throw.
  const road: FileRoad = {
    name,
    key,
    goneText: tr('文件已过期'),
    look: () => imFileInfo(ctl, fileId),
    preview: () => previewing.open(true),
    bring: (way) =>
      downloads.bring({ key, name }, async (onProgress, signal) => {
        // Declared outside the `try`, so that only download errors get the download text and those
        // of saving or sharing get their own.
        let source: Awaited<ReturnType<typeof downloadChatFile>>
        try {
          // Known by now, though the card may not be drawn with it yet: a large file gets more time.
          const size = file.snapshot().facts?.size
          source = await downloadChatFile(ctl, fileId, { account, name, size, onProgress, signal })
        } catch (error) {
          // The error is returned as text rather than thrown, since AttachedFile puts the returned
          // text into `trouble`. A file that is gone speaks for itself; other errors get a prefix.
          return error instanceof ChatFileGone ? error.message : `${tr('下载失败')}: ${errorMessage(error)}`
        }
        // A function, so that a cancel after the download has finished is still noticed when the
        // check is made.
        const options = { name, shouldAbort: () => signal.aborted }
        const hand =
          way === 'save' ? saveToDevice(source, { ...options, keepCopy: true }) : shareFile(source, options)
        // An error that was already shown as a toast returns undefined, or the user would be told
        // twice.
        return hand.then(
          () => undefined,
          (error) =>
            isToastedSaveError(error)
              ? undefined
              : (way === 'save' ? `${tr('保存失败')}: ` : tr('分享失败：')) + errorMessage(error),
        )
      }),
  }
  const { file, open, facts, percent, note } = useAttachedFile(road)
  const size = facts?.size ?? 0
  // Zero percent counts as running too, so cancelling is offered from the start.
  const isRunning = percent !== undefined
  const hand = (way: 'save' | 'share', close: Close) => () => {
    // The preview closes first, and the file is then brought without anyone waiting for it here.
    close()
    void file.bring(road, way)
  }
  return (
    <>
      <FileCard
        name={name}
        size={size}
        state={fileTransferState({
          progress: isRunning ? { kind: 'down' } : undefined,
          expired: facts?.gone,
          downloaded: Object.hasOwn(readImFilesIndex(account), fileId),
        })}
        pct={percent}
        meta={facts?.gone ? '' : attachmentSizeLabel(facts, tr)}
        onOpen={open}
        onCancel={isRunning ? () => file.cancel(road, tr('已取消下载')) : undefined}
      />
      <FileNote>{note}</FileNote>
      <Opened over={previewing}>
        {(_, close) => (
          <FilePreviewScreen
            documentKey={key}
            name={name}
            size={size}
            load={async () => {
              const bytes = await docBytesFor(ctl, fileId, size)
              // Missing bytes become an error, so the preview sees a failed load instead of an
              // empty document.
              if (!bytes) throw new Error(tr('下载失败'))
              return bytes
            }}
            onSave={hand('save', close)}
            onShare={hand('share', close)}
            onClose={close}
          />
        )}
      </Opened>
    </>
  )
}

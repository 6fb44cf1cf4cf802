/*
 * Shows a chat video as a bubble and, on a tap, fetches its stream address and opens a viewer with
 * it. Saving from that viewer goes its own way: it runs as a download under a key made from the
 * file's id, and the percentage comes back to the viewer through the same key. Trouble with
 * opening or saving ends up in one note below the bubble.
 */
import { useContext, useState } from 'react'
import { downloads } from '#files/phone/Downloads.ts'
import { isToastedSaveError } from '#files/phone/photoSaveError.ts'
import { showSaveToastText } from '#files/phone/saveToast.ts'
import { saveToDevice } from '#files/phone/saveToDevice.ts'
import { useDownload } from '#files/phone/useDownload.ts'
import { chatFilePath, videoStreamUrl } from '#files/relay/chatFiles.ts'
import { useTr } from '#i18n/locale.ts'
import { chatVideoPoster } from '#media/cards/chatPictures.ts'
import { VideoBubble } from '#media/cards/VideoBubble.tsx'
import { VideoViewerPortal } from '#media/viewer/video/FullscreenVideoViewer.tsx'
import { errorMessage } from '#relay/errors.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useStillWanted } from '#ui/layers/useStillWanted.ts'
import { type Account, ChatCtlContext } from '../contexts.ts'
import { FileNote } from './FileNote.tsx'

interface Props {
  fileId: string
  name: string
}

/** A video that came from a chat, or was sent to the assistant by way of the relay. */
export function ImVideoChip(props: Props) {
  const ctl = useContext(ChatCtlContext)
  // Without an account nothing is drawn. The other hooks sit in the inner component, which can
  // therefore count on having one.
  return ctl && <ChatVideo {...props} ctl={ctl} />
}

function ChatVideo({ ctl, fileId, name }: Props & { ctl: Account }) {
  const tr = useTr()
  const watching = useOver<string>()
  const beginWish = useStillWanted()
  const [isLoading, setIsLoading] = useState(false)
  // Both useDownload and downloads.bring get this key; with two different ones the viewer would
  // not see the progress of its own save.
  const key = `im:${fileId}`
  const savePct = useDownload(key)
  const [problem, setProblem] = useState<string>()

  const open = async () => {
    if (isLoading) return
    setProblem(undefined)
    setIsLoading(true)
    const isStillWanted = beginWish()
    try {
      const url = await videoStreamUrl(ctl, fileId)
      // An address that comes too late is dropped without a word, so no viewer opens over
      // something else.
      if (isStillWanted()) watching.open(url)
    } catch (error) {
      setProblem(tr(errorMessage(error)))
    }
    // Reached after success and failure alike, since the catch swallows the error; otherwise the
    // guard above would block later taps.
    setIsLoading(false)
  }
  // The note is set in either case; wasTold leaves out the toast when the failed save has already
  // shown one.
  const fail = (text: string, wasTold = false) => {
    setProblem(text)
    if (!wasTold) showSaveToastText(text)
  }
  const save = async () => {
    const auth = ctl.httpAuth()
    const path = chatFilePath(fileId)
    if (!auth || !path) return fail(tr('请先登录'))
    try {
      await downloads.bring({ key, name }, (onProgress, signal) => {
        const headers = { authorization: `Bearer ${auth.token}` }
        const source = { kind: 'url', url: auth.base + path, headers, signal, onProgress } as const
        // Reads the signal anew whenever it is asked, so an abort in the middle of a save is
        // noticed.
        return saveToDevice(source, { name, mediaType: 'video/mp4', shouldAbort: () => signal.aborted })
      })
    } catch (error) {
      fail(tr('保存失败：') + errorMessage(error), isToastedSaveError(error))
    }
  }
  return (
    <>
      <VideoBubble
        name={name}
        size={0}
        makePoster={chatVideoPoster(ctl, fileId, true)}
        loading={isLoading}
        onOpen={() => void open()}
      />
      <FileNote>{problem}</FileNote>
      <Opened over={watching}>
        {(src, close) => (
          <VideoViewerPortal
            src={src}
            renew={() => videoStreamUrl(ctl, fileId)}
            name={name}
            duoImFullscreen
            savePct={savePct}
            onSave={() => void save()}
            onClose={close}
          />
        )}
      </Opened>
    </>
  )
}

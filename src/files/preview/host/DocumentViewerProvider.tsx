import { type ReactNode, useState } from 'react'
import { HostDocumentContext, type HostFiles } from '#markdown/HostDocumentContext.ts'
import { previewMaxBytes } from '#shared/files/filePreview.ts'
import type { HostFileLink } from '#shared/files/hostFileLink.ts'
import { FilePreviewScreen } from '../FilePreviewScreen.tsx'

interface Props {
  /** The files of the conversation's computer; its identity should last as long as the computer does. */
  host: HostFiles
  /** Names the conversation. */
  scope: string
  /** Off while the conversation is out of sight or has no computer. */
  active: boolean
  children: ReactNode
}

/** Lets everything in a conversation open documents that lie on its computer. */
export function DocumentViewerProvider({ host, scope, active, children }: Props) {
  const [opened, setOpened] = useState<{ scope: string; file: HostFileLink }>()
  // What belongs to another conversation doesn't come back with the next one.
  if (opened && !(active && opened.scope === scope)) setOpened(undefined)
  const close = () => setOpened(undefined)
  const openDocument = (file: HostFileLink) => setOpened({ scope, file })
  const file = opened?.file
  return (
    <HostDocumentContext value={{ ...host, openDocument }}>
      {children}
      {file && (
        <FilePreviewScreen
          documentKey={`${scope}:${file.path}`}
          name={file.name}
          size={0}
          load={(signal) => host.blob(file.path, previewMaxBytes(file.kind), signal)}
          onClose={close}
          onSave={() => {
            close()
            void host.save(file.path)
          }}
          onShare={() => {
            close()
            void host.share(file.path)
          }}
        />
      )}
    </HostDocumentContext>
  )
}

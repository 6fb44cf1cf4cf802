import { type ReactNode, type SyntheticEvent, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isHtmlName } from '#shared/files/filePreview.ts'
import { withoutDirectionMarks } from '#shared/text/directionMarks.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { OverPage } from '#ui/layers/OverPage.tsx'
import { useDialog } from '#ui/layers/useDialog.ts'
import { DocumentPreviewer } from './document/DocumentPreviewer.tsx'
import type { LoadFile } from './document/PreviewDocument.ts'
import styles from './FilePreviewScreen.module.css'
import { HtmlPreview } from './html/HtmlPreview.tsx'

interface FilePreviewScreenProps {
  name: string
  /** In bytes; 0 when nobody knows it yet. */
  size: number
  load: LoadFile
  /** Tells documents of one name apart. */
  documentKey?: string
  onClose: () => void
  onSave?: () => void
  onShare?: () => void
}

/** A file on a page of its own, over whatever opened it. Ask `canPreviewHostFile` first. */
export const FilePreviewScreen = (props: FilePreviewScreenProps) => (
  <OverPage>
    <PreviewPage {...props} />
  </OverPage>
)

/** What happens on this page means nothing to the one below, though React would tell it. */
const stop = (event: SyntheticEvent) => event.stopPropagation()

function PreviewPage(props: FilePreviewScreenProps) {
  const { name, size, load, documentKey = name, onClose, onSave, onShare } = props
  const page = useRef<HTMLDivElement>(null)
  useDialog(page, onClose)
  const head = (rows?: ReactNode) => <Head {...props}>{rows}</Head>
  return (
    <div
      ref={page}
      role="dialog"
      aria-modal="true"
      aria-label={name}
      tabIndex={-1}
      className={styles.page}
      onClick={stop}
      onContextMenu={stop}
      onKeyDown={stop}
      onPointerDown={stop}
      onPointerMove={stop}
      onPointerUp={stop}
      onPointerCancel={stop}
      onTouchStart={stop}
      onTouchMove={stop}
      onTouchEnd={stop}
      onTouchCancel={stop}
      onWheel={stop}
    >
      {isHtmlName(name) ? (
        <>
          {head()}
          <HtmlPreview key={documentKey} name={name} size={size} load={load} />
        </>
      ) : (
        <DocumentPreviewer
          key={JSON.stringify([documentKey, name, size])}
          name={name}
          size={size}
          load={load}
          onOpenExternally={onShare ?? onSave}
          head={head}
        />
      )}
    </div>
  )
}

type HeadProps = Pick<FilePreviewScreenProps, 'name' | 'onClose' | 'onSave' | 'onShare'> & {
  children: ReactNode
}

function Head({ name, onClose, onSave, onShare, children }: HeadProps) {
  const tr = useTr()
  return (
    <PageHeader
      title={<FileName name={name} />}
      onBack={onClose}
      actions={
        <>
          <IconButton icon="close" size={20} label={tr('返回')} onClick={onClose} />
          {onShare && <IconButton icon="share" label={tr('分享')} onClick={onShare} />}
          {onSave && <IconButton icon="download" label={tr('保存')} onClick={onSave} />}
        </>
      }
    >
      {children}
    </PageHeader>
  )
}

const endingLength = 2

/** Where there is no room for the whole name its middle is left out, for the ending says what the file is. */
function FileName({ name: given }: { name: string }) {
  const name = withoutDirectionMarks(given)
  const dot = name.lastIndexOf('.')
  const cut = dot > endingLength ? dot - endingLength : name.length
  return (
    <span className={styles.name} title={name}>
      <span className={styles.beginning}>{name.slice(0, cut)}</span>
      {name.slice(cut)}
    </span>
  )
}

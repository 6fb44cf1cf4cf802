/*
 * Chooses the view for a loaded document by its kind. Only the PDF view gets the zoom stage;
 * `sight` goes to PDFs and tables, and `onFail` to PDFs and Word files, which can still fail while
 * they are drawn.
 */
import { DocumentMarkdown } from '#markdown/DocumentMarkdown.tsx'
import { PdfPreview } from '../pdf/PdfPreview.tsx'
import { WordPreview } from '../word/WordPreview.tsx'
import type { NearViewport } from './NearViewport.ts'
import { PlainText } from './PlainText.tsx'
import type { ShownDocument } from './PreviewDocument.ts'
import { TableView } from './TableView.tsx'
import type { ZoomStage } from './ZoomStage.ts'

interface Props {
  shown: ShownDocument
  stage: ZoomStage
  sight: NearViewport
  onFail: (why: string) => void
}

export function DocumentBody({ shown, stage, sight, onFail }: Props) {
  switch (shown.kind) {
    case 'pdf':
      return <PdfPreview file={shown.file} stage={stage} sight={sight} onFail={onFail} />
    case 'word':
      return <WordPreview pieces={shown.pieces} onFail={onFail} />
    case 'markdown':
      return <DocumentMarkdown text={shown.text} />
    case 'text':
      return <PlainText text={shown.text} />
    // Whatever remains is a table, and is handed over whole.
    default:
      return <TableView table={shown} sight={sight} />
  }
}

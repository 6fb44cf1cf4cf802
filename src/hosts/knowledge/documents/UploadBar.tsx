/*
 * Lets the user pick a file for the current folder and shows how transfers go, where the file will
 * lie and what reading it may cost. It keeps no state: the reply decides what can be uploaded, and
 * the progress comes from the caller.
 */
import { useTr } from '#i18n/locale.ts'
import { chooseFiles } from '#platform/browserFiles.ts'
import { docAcceptList, docTypeList } from '#shared/files/documentTypes.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { KnowledgeDocsReply } from './documentRecords.ts'
import styles from './documents.module.css'

interface Props {
  reply: KnowledgeDocsReply | undefined
  /**
   * Empty for the library itself, which takes uploads from any computer that names types. A folder
   * also needs `hasFolders`, or the button stays disabled.
   */
  folder: string
  /** How the upload goes, and the download. */
  upload: string | undefined
  download: { name: string; percent: number } | undefined
  onUpload: (file: File) => Promise<void>
  onRoot: () => void
}

/** Brings documents into the folder where one is. */
export function UploadBar({ reply, folder, upload, download, onUpload, onRoot }: Props) {
  const tr = useTr()
  // Without a reply there are no types, which disables the button until the list has come.
  const types = reply?.types ?? []
  const choose = async () => {
    // Takes the first file only. When none was chosen, nothing happens.
    const [file] = await chooseFiles({ accept: docAcceptList(types) })
    if (file) await onUpload(file)
  }
  // The percentage is kept out of the live region, or a screen reader would speak at each step.
  return (
    <div className={styles.bottom}>
      {download && (
        <p className={styles.progress} role="status">
          {`${tr('下载中：')}${download.name} `}
          <span aria-live="off">{download.percent}%</span>
        </p>
      )}
      <Button
        kind="primary"
        size="tall"
        wide
        icon="upload"
        busy={upload !== undefined}
        disabled={types.length === 0 || (folder !== '' && !reply?.hasFolders)}
        aria-label={folder && !upload ? tr('上传到当前文件夹') : undefined}
        onClick={() => void choose()}
      >
        {upload ? tr('上传中…') : tr('上传文档')}
      </Button>
      <div className={styles.place}>
        <span className={styles.where}>
          {tr('上传位置')} <b>{folder || tr('知识库根目录')}</b>
        </span>
        {folder && (
          <Button kind="text" size="small" onClick={onRoot}>
            {tr('返回根目录')}
          </Button>
        )}
      </div>
      <p className={styles.types} role={upload && 'status'}>
        {upload ?? (reply && (docTypeList(types) || tr('当前电脑未提供可上传的文档格式')))}
      </p>
      {reply && <Costs {...reply} />}
    </div>
  )
}

/** What reading a document may cost. */
function Costs({ types, readsScans, readsOfficePictures }: KnowledgeDocsReply) {
  const tr = useTr()
  // Gives words or false. Types 'pdf' and 'pptx' without `readsOfficePictures` bring the note on
  // PPT; 'pdf' alone brings none. The note on PDF depends on `readsScans` alone, so both can show.
  const ofOffice = readsOfficePictures
    ? tr(
        'Word / Excel / PPT 自动提取文字和表格，图片内文字用 AI 识别。识别按队列处理，使用当前电脑的视觉模型，按用量消耗积分或产生费用。',
      )
    : (types.includes('ppt') || types.includes('pptx')) &&
      tr(
        'PPT / PPTX 自动提取文字并用 AI 识别图片内文字。识别可能耗时，使用当前电脑的视觉模型，按用量消耗积分或产生费用。',
      )
  return (
    <>
      {ofOffice && <p className={styles.cost}>{ofOffice}</p>}
      {readsScans && (
        <p className={styles.cost}>
          {tr(
            'PDF 上传后自动提取文字并按需识别扫描内容。AI 识别使用当前电脑的视觉模型，按用量消耗积分或产生费用。',
          )}
        </p>
      )}
    </>
  )
}

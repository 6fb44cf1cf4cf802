/*
 * Lays out the parts around writing a message, with sample data and a composer whose draft and
 * attachments live in local state. Dropped, recorded and pasted pictures or files go through one
 * add function, which appends them as if already uploaded. The sketch dialog and the pasted-table
 * sheet are layers over the page: the first hands back an image to show, the second a picture to
 * attach or a text for the draft. Nothing is sent: the composer's send merely clears the draft.
 */
import { type ReactNode, useState } from 'react'
import type { ImagePayload } from '#media/capture/imagePayload.ts'
import type { ImQuote } from '#shared/im/quotes.ts'
import { Button } from '#ui/kit/Button.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { PrivateQuoteBar } from '../../quotes/PrivateQuoteBar.tsx'
import { QueueBatchCard } from '../../quotes/QueueBatchCard.tsx'
import { QuotePreview } from '../../quotes/QuotePreview.tsx'
import { ResultComposer } from '../../result/ResultComposer.tsx'
import type { ComposerAttachment } from '../../result/resultComposerProps.ts'
import { SketchDialog } from '../../sketch/SketchDialog.tsx'
import { NextSentenceSuggestion } from '../../suggestion/NextSentenceSuggestion.tsx'
import { PastedTableSheet } from '../../tables/PastedTableSheet.tsx'
import { type PastedTable, pastedTable } from '../../tables/pastedTable.ts'
import styles from './writing.module.css'

/**
 * Stands in as the controller for components that ask for one; httpAuth gives null, so there are
 * no credentials to use.
 */
const nobody = { account: '', username: '', httpAuth: () => null }
const nothing = () => {}

const quote = (more: Partial<ImQuote>): ImQuote => ({
  seq: 1,
  sender: '何青',
  excerpt: '周六七点东门见',
  ...more,
})
/**
 * The name also serves as file id. The duration of 65,000 ms, or 1:05, goes along with any kind,
 * even a file.
 */
const media = (kind: 'file' | 'image' | 'video' | 'voice', name: string) =>
  quote({ media: { kind, name, fileId: name, size: 1, durationMs: 65_000 } })
/**
 * The last picture is marked as expired, to show a quote whose media is gone.
 */
const quotes = [
  quote({}),
  media('voice', 'a.m4a'),
  media('video', 'a.mp4'),
  media('file', '三家到店价对比.xlsx'),
  quote({ media: { kind: 'image', name: 'a.png', fileId: 'a', size: 1, mediaExpired: true } }),
]

/**
 * A finished upload unless told otherwise. The spread is shallow: whoever passes an item replaces
 * it whole and has to repeat its name, kind and size.
 */
const staged = (key: string, name: string, more: Partial<ComposerAttachment> = {}): ComposerAttachment => ({
  key,
  item: { name, kind: 'file', size: 2_500_000 },
  percent: 100,
  ready: true,
  ...more,
})
/**
 * Covers the states of an upload: done, under way at 64 percent, failed, and not begun at 0. The
 * long name and the odd extension try out how a card copes with them.
 */
const samples = [
  staged('a', '三家到店价对比.xlsx'),
  staged('b', '样豆开箱.mp4', { item: { name: '样豆开箱.mp4', kind: 'video', size: 19_300_000 } }),
  staged('c', '云岭咖啡豆 2026 年第三季度到店报价单.pdf', { ready: false, percent: 64 }),
  staged('d', '试喝记录.docx', { ready: false, error: '上传失败' }),
  staged('e', 'notes.sketchy', { ready: false, percent: 0 }),
  staged('f', '样豆检测报告.zip'),
]

/** All that messages are written with: open it under `npm run dev`, with ?theme=dark, ?lang=en and ?scale=2.4. */
export function Writing() {
  const [draft, setDraft] = useState('')
  const [files, setFiles] = useState(samples)
  const [sketching, setSketching] = useState(false)
  // Undefined until a sketch is confirmed, and the picture is drawn only from then on.
  const [sketch, setSketch] = useState<ImagePayload>()
  // Holds the pasted table while its sheet is open; Opened below passes it on together with the
  // function that closes it.
  const pasting = useOver<PastedTable>()
  const [busy, setBusy] = useState(false)
  // Builds on the list as it is when the update runs, so files added in quick succession don't
  // overwrite each other. A random key keeps the same file, added twice, as two attachments that
  // can be removed one by one.
  const add = (added: readonly File[]) =>
    setFiles((before) => [
      ...before,
      ...added.map((file) => {
        // Goes by the MIME type that the browser reports, not by the extension. Only images get an
        // object URL as thumbnail; videos added here count as plain files.
        const isImage = file.type.startsWith('image/')
        const thumb = isImage ? URL.createObjectURL(file) : undefined
        const kind = isImage ? ('image' as const) : ('file' as const)
        // Percent and ready keep their defaults of 100 and true, so an added file shows as
        // uploaded at once. The item is given whole, or the size would remain the sample's
        // 2,500,000.
        return staged(crypto.randomUUID(), file.name, {
          item: { name: file.name, size: file.size, kind, thumb, source: file },
        })
      }),
    ])
  // The composer may send with files alone: blank text counts as empty, so "  " without
  // attachments isn't enough. It gets a stop function only while busy, and stopping ends that
  // state.
  return (
    <main className={styles.page}>
      <div className={styles.samples}>
        <Part name="画布">
          <Button onClick={() => setSketching(true)}>打开画布</Button>
          {sketch && (
            <GivenPicture src={`data:image/png;base64,${sketch.dataBase64}`} alt="画好的" width={200} />
          )}
        </Part>
        <Part name="贴一张表格">
          <textarea
            aria-label="贴在这里"
            onPaste={(event) => {
              const found = pastedTable(event.clipboardData)
              // Without a table the event is left alone, and the browser pastes as usual.
              // Preventing it any earlier would swallow ordinary text.
              if (!found) return
              event.preventDefault()
              pasting.open(found)
            }}
          />
        </Part>
        <Part name="引用">
          {quotes.map((quote, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: they stay as they are
            <QuotePreview key={at} ctl={nobody} quote={quote} />
          ))}
          <PrivateQuoteBar
            quote={{ sender: '何青', text: '[图片：a.png]', media: { kind: 'image', name: 'a.png' } }}
          />
        </Part>
        <Part name="排队合并">
          <QueueBatchCard batch={{ count: 2, items: ['先查云岭', '再查北岸'] }} drawItem={(text) => text} />
        </Part>
        <NextSentenceSuggestion
          text="把三家的到店价按每公斤排好，另外两家的运费也算进去，再看账期和起订量。"
          onAccept={() => setDraft('把三家的到店价按每公斤排好')}
        />
        <Button onClick={() => setBusy(!busy)}>忙</Button>
      </div>
      <div className={styles.dock}>
        <ResultComposer
          place={['gallery', 'result']}
          draft={draft}
          busy={busy}
          stop={busy ? () => setBusy(false) : undefined}
          canSend={draft.trim() !== '' || files.length > 0}
          attachmentsEnabled
          attachments={files}
          reply={{ author: { name: '小满', kind: 'ai' }, text: '有样豆的照片也一起发来，我来核对烘焙日期。' }}
          clearReply={nothing}
          edit={setDraft}
          select={nothing}
          send={() => setDraft('')}
          add={add}
          remove={(key) => setFiles((before) => before.filter((file) => file.key !== key))}
          retry={nothing}
          record={(file) => add([file])}
          fail={(problem) => console.info(problem)}
        />
      </div>
      {sketching && (
        <SketchDialog
          draftKey="gallery|sketch"
          onClose={() => setSketching(false)}
          onConfirm={async (image) => {
            // Keeps the picture before the dialog goes, as closing alone leaves the former sketch
            // in place.
            setSketch(image)
            setSketching(false)
          }}
        />
      )}
      <Opened over={pasting}>
        {(table, close) => (
          <PastedTableSheet
            ctl={nobody}
            table={table}
            onPicture={(picture) => add([picture])}
            onText={setDraft}
            close={close}
          />
        )}
      </Opened>
    </main>
  )
}

/**
 * The name becomes the section's accessible label, not a heading of its own.
 */
const Part = ({ name, children }: { name: string; children: ReactNode }) => (
  <section aria-label={name} className={styles.part}>
    {children}
  </section>
)

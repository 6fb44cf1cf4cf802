import { type ReactNode, useEffect, useState } from 'react'
import type { DocThumbnail } from '#files/preview/thumbnail/messages.ts'
import { useStore } from '#ui/useStore.ts'
import type { WorkbenchResult } from '../../records/result.ts'
import type { Workbench } from '../../Workbench.ts'
import { docThumbnailsOf } from './DocThumbnailQueue.ts'
import styles from './DocThumbnailView.module.css'

interface Props {
  workbench: Workbench
  result: WorkbenchResult
  /** Stands there as long as there is no picture. */
  cover: ReactNode
}

/** What the document of a result looks like. A new request leaves what is shown until its answer comes. */
export function DocThumbnailView({ workbench, result, cover }: Props) {
  const queue = docThumbnailsOf(workbench)
  const { revision } = useStore(queue)
  const [thumbnail, setThumbnail] = useState(() => queue.known(result))
  useEffect(() => queue.request(result, revision, setThumbnail), [queue, result.id, revision])
  return thumbnail ? <Paper thumbnail={thumbnail} onBroken={() => setThumbnail(undefined)} /> : cover
}

function Paper({ thumbnail, onBroken }: { thumbnail: DocThumbnail; onBroken: () => void }) {
  switch (thumbnail.kind) {
    case 'html': {
      const address = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(thumbnail.svg)}`
      return (
        <span className={styles.page}>
          {/* biome-ignore lint/plugin: the app itself has drawn it, on a page of one size */}
          <img src={address} alt="" draggable={false} onError={onBroken} />
        </span>
      )
    }
    case 'word':
      return (
        <span className={styles.word}>
          {thumbnail.paragraphs.map(({ heading, text }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: they never change places
            <span key={index} data-heading={heading || undefined}>
              {text}
            </span>
          ))}
        </span>
      )
    case 'sheet':
      return (
        <span className={styles.sheet}>
          <b>{thumbnail.name}</b>
          <table>
            <tbody>
              {thumbnail.rows.map((cells, row) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: they never change places
                <tr key={row}>
                  {cells.map((cell, column) => (
                    // biome-ignore lint/suspicious/noArrayIndexKey: they never change places
                    <td key={column}>{cell}</td>
                  ))}
                </tr>
              ))}
            </tbody>
          </table>
        </span>
      )
  }
}

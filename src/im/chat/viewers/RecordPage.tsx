import { useState } from 'react'
import type { LayerProps } from '../layers/ChatLayersHost.tsx'
import { ChatSubpage } from '../page/ChatSubpage.tsx'
import { RecordContext } from '../rows/RecordContext.ts'
import { RecordItemRow } from '../rows/RecordItemRow.tsx'
import { recordItems } from '../rows/recordItems.ts'
import styles from './RecordPage.module.css'

/** Messages that were forwarded as one. A record among them opens in the same place. */
export function RecordPage({ layer, onClose }: LayerProps<'record'>) {
  const [trail, setTrail] = useState([layer])
  const { message, record } = trail.at(-1)!
  const leave = () => (trail.length > 1 ? setTrail(trail.slice(0, -1)) : onClose())
  return (
    <RecordContext value={(inner) => setTrail([...trail, { kind: 'record', ...inner }])}>
      <ChatSubpage key={trail.length} title={record.title} onClose={leave}>
        <div className={`chat-scale ${styles.list}`}>
          {recordItems(record, message).map((item) => (
            <RecordItemRow key={item.id} item={item} />
          ))}
        </div>
      </ChatSubpage>
    </RecordContext>
  )
}

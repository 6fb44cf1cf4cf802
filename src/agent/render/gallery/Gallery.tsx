import { LiveRunView } from '../LiveRunView.tsx'
import { TranscriptMessage } from '../TranscriptMessage.tsx'
import styles from './gallery.module.css'
import { messages, runs } from './samples.ts'

const nothing = () => undefined
const noIds: ReadonlySet<string> = new Set()

/** Every kind of message on one page: open it under `npx vite`, with ?theme=dark, ?lang=en and ?scale=2.4. */
export const Gallery = () => (
  <main className={styles.page}>
    <div className={`chat-scale ${styles.thread}`}>
      {messages.map((message) => (
        <TranscriptMessage
          key={message.id}
          message={message}
          onEditResend={nothing}
          onQuote={nothing}
          onContinueAfterUpstreamError={async () => {}}
        />
      ))}
      {runs.map((live, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the samples never change
        <LiveRunView key={index} live={live} running renderedMessageIds={noIds} />
      ))}
    </div>
  </main>
)

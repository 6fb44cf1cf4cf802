import { useTr } from '#i18n/locale.ts'
import { PlainAssistantMarkdown } from '#markdown/AssistantMarkdown.tsx'
import { dataUrlOf } from '#media/cards/pictureUrl.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import styles from './QaCard.module.css'

export interface Answer {
  question?: string
  /** As markdown. */
  answerMarkdown: string
  images: readonly Pick<ImagePart, 'mediaType' | 'dataBase64'>[]
  /** The name of the model that wrote it. */
  model?: string
  /** When that was, as people read it. */
  time: string
}

interface Props extends Answer {
  /** The app's sign; a drawing can fetch nothing. */
  logo: string
}

/** A question and its answer as a page to hand on. */
export function QaCard({ question, answerMarkdown, images, model, time, logo }: Props) {
  const tr = useTr()
  return (
    <article className={styles.page}>
      <header className={styles.head}>
        {/* biome-ignore lint/plugin: it is the app's own. */}
        <img src={logo} alt="" width="28" height="28" />
        <strong>Pemberlo</strong>
        <span className={styles.facts}>{[model, time].filter(Boolean).join('  ·  ')}</span>
      </header>
      {question && <p className={styles.question}>{question}</p>}
      {answerMarkdown && <PlainAssistantMarkdown text={answerMarkdown} />}
      {images.length > 0 && (
        <div className={styles.images}>
          {images.map((image, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: it is drawn once
            <GivenPicture key={index} src={dataUrlOf(image)} alt="" />
          ))}
        </div>
      )}
      <footer className={styles.foot}>{tr('内容由 AI 生成 · Pemberlo')}</footer>
    </article>
  )
}

import { useTr } from '#i18n/locale.ts'
import { tellNews } from '#ui/tellNews.ts'
import { type AnswerDraft, hasLostImages } from './answerDrafts.ts'
import styles from './request.module.css'

/** Says until the answer leaves that it does so without a picture that it was given. */
export function LostImages({ draft }: { draft: AnswerDraft | undefined }) {
  const tr = useTr()
  if (!draft || !hasLostImages(draft)) return null
  return (
    <p ref={tellNews} role="status" className={styles.error}>
      {tr('图片没有保存下来')}
    </p>
  )
}

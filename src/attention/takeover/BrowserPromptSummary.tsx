/*
 * Shows a browser request in short: title, site and brief, with the full question and the page's
 * picture folded away below. The texts come from `browserPrompt.ts`; what is decided here is which
 * parts appear.
 */
import { useTr } from '#i18n/locale.ts'
import type { Translate } from '#shared/text/translate.ts'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { RevealedText } from '#ui/texts/RevealedText.tsx'
import type { QuestionRequest } from '../answer/asks.ts'
import { Folded } from '../answer/Folded.tsx'
import styles from './BrowserPromptSummary.module.css'
import { asksMailAuthCode, browserAskBrief, browserAskTitle, browserRequestOrigin } from './browserPrompt.ts'

/**
 * Anchored at both ends, so no other type, SVG among them, gets into the data URL below.
 */
const pictureTypes = /^image\/(png|jpeg|webp|gif)$/

interface Props {
  request: QuestionRequest
  showTitle?: boolean
  showSite?: boolean
}

/** What the assistant needs the user for, and on which site. */
export function BrowserPromptSummary({ request, showTitle = true, showSite = true }: Props) {
  const tr = useTr()
  const { question, imageBase64, imageMediaType = 'image/png' } = request
  // `false` or an empty string, and then no line for the site is drawn.
  const site = showSite && siteOf(request, tr)
  const hasPicture = imageBase64 && pictureTypes.test(imageMediaType)
  const brief = browserAskBrief(request)
  // The fold appears if it has more to offer: a picture, or a question that differs from its
  // brief. A missing question counts as empty.
  const isAllSaid = !hasPicture && (question ?? '') === brief
  return (
    <div className={styles.summary}>
      {showTitle && <h3 className={styles.title}>{browserAskTitle(request, tr)}</h3>}
      {site && <p className={styles.site}>{site}</p>}
      {brief && (
        <p className={styles.brief}>
          <RevealedText text={brief} />
        </p>
      )}
      {!isAllSaid && (
        <Folded label={tr('查看完整说明')}>
          <RevealedText text={question ?? ''} />
          {hasPicture && (
            <GivenPicture src={`data:${imageMediaType};base64,${imageBase64}`} alt={tr('请求时的页面截图')} />
          )}
        </Folded>
      )}
    </div>
  )
}

/** Whoever gives something away has to know where it goes. */
export function siteOf(request: QuestionRequest, tr: Translate) {
  // Without a known origin, a request for a secret points to the full explanation instead, unless
  // it asks for a mail code. Other requests get an empty string.
  const origin = browserRequestOrigin(request)
  if (origin) return origin
  return request.secret && !asksMailAuthCode(request) ? tr('站点请查看详细说明') : ''
}

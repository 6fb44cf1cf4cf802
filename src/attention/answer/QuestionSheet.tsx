/*
 * Draws a question with its options, text field and pictures, and sends the answer once its
 * pictures are there. The entries live in the answerDrafts store under questionId; the component
 * itself holds only whether an answer is waiting. A single choice, the send button and skipping
 * end in leave, which waits, reads the draft afresh and drops it only when onAnswer reports
 * arrival, so a failed answer can be sent again. QuestionMiniBar is the folded form of the sheet.
 */
import { useId, useState } from 'react'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { useTr } from '#i18n/locale.ts'
import type { HttpAuth } from '#relay/link.ts'
import { ensureAiConsent } from '#shared/account/aiConsent.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { keepFree } from '#ui/keptFree.ts'
import { Button } from '#ui/kit/Button.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { TextArea } from '#ui/kit/TextField.tsx'
import { useStore } from '#ui/useStore.ts'
import { AnswerImages } from './AnswerImages.tsx'
import {
  type AnswerDraft,
  answerDrafts,
  expectPictures,
  picturesArrive,
  stillOffered,
  withImages,
} from './answerDrafts.ts'
import type { QuestionAnswer, QuestionRequest } from './asks.ts'
import { LostImages } from './LostImages.tsx'
import { QuestionOptions } from './QuestionOptions.tsx'
import own from './QuestionSheet.module.css'
import styles from './request.module.css'

interface Props {
  account: string
  questionId: string
  request: QuestionRequest
  /** Why the last answer didn't arrive. */
  error?: string
  /** Lets the relay convert pictures that this phone can't read. */
  auth: () => HttpAuth | null
  /** True once the answer has arrived: until then it is kept. */
  onAnswer: (answer: QuestionAnswer) => Promise<boolean>
  onFold: () => void
  /** It was unfolded by key, and can be folded again by the next one. */
  takesFocus?: boolean
}

/** From nothing else, for somebody may have gone on elsewhere. */
function takeFocus(button: HTMLElement | null) {
  // The body is the active element when nothing has the focus. As a ref callback this runs when
  // the button mounts and gets null when it goes. Being defined outside the components it stays
  // the same function, so React doesn't call it again at every render.
  if (document.activeElement === document.body) button?.focus({ preventScroll: true })
}

/**
 * Stands in wherever the store holds no draft for the question.
 */
const blank: AnswerDraft = { selected: [], typed: '' }

/**
 * Gives false without pictures, and spreading false adds nothing, so the answer then has no images
 * key.
 */
const picturesOf = ({ images = [] }: AnswerDraft) => images.length > 0 && { images }

/**
 * Takes the draft as an argument instead of using the one on screen, because leave calls it after
 * waiting, with what the store holds by then. Text made of blanks only is left out of the answer.
 */
function writtenAnswer(draft: AnswerDraft, options: QuestionRequest['options']): QuestionAnswer {
  const freeText = draft.typed.trim()
  return {
    selected: stillOffered(draft.selected, options),
    ...(freeText && { freeText }),
    ...picturesOf(draft),
  }
}

/** The assistant asks the user something. */
export function QuestionSheet(props: Props) {
  const tr = useTr()
  const { account, questionId, request, error, auth, onAnswer, onFold, takesFocus } = props
  const id = useId()
  const draft = useStore(answerDrafts, ({ drafts }) => drafts.get(questionId)) ?? blank
  const { typed, images = [] } = draft
  /** The answer waits for its pictures. */
  const [isWaiting, setIsWaiting] = useState(false)
  const { options, multiSelect, imageBase64, imageMediaType = 'image/png' } = request
  // Goes through the same function as the choices in writtenAnswer, so what is checked and counted
  // on the button agrees with what is sent.
  const selected = stillOffered(draft.selected, options)
  // Without options the field appears even where free text isn't allowed, for the question could
  // hardly be answered otherwise.
  const takesText = request.allowFreeText || options.length === 0
  // Stores this render's whole draft with the changes applied, so it is meant for changes the user
  // makes directly, not for those that arrive after a wait.
  const write = (changes: Partial<AnswerDraft>) => answerDrafts.keep(questionId, { ...draft, ...changes })

  // Takes a function rather than a finished answer, because the text field stays usable during the
  // waits: words added meanwhile are in the store and still go along.
  const leave = async (answerOf: (draft: AnswerDraft) => QuestionAnswer, { isSkip = false } = {}) => {
    setIsWaiting(true)
    // Skipping doesn't ask for consent. For an answer, && stops before the pictures when consent
    // isn't given.
    const mayGo = isSkip || (await ensureAiConsent())
    const areThere = mayGo && (await picturesArrive(questionId))
    setIsWaiting(false)
    // Without consent or without its pictures an answer isn't sent and its draft stays for another
    // try. A skip goes on regardless, since it carries no content.
    if (!areThere && !isSkip) return
    if (await onAnswer(answerOf(answerDrafts.get(questionId) ?? blank))) answerDrafts.drop(questionId)
  }
  const choose = (value: string) => {
    // With a and b selected, a tap on a leaves b and a tap on c gives a, b, c. Where only one may
    // be chosen, tapping the selected option again doesn't clear it but sends it once more, which
    // serves after a failure.
    if (multiSelect && selected.includes(value))
      return write({ selected: selected.filter((other) => other !== value) })
    // A single choice is stored too, so that it shows as checked while the answer waits and after
    // it failed.
    write({ selected: multiSelect ? [...selected, value] : [value] })
    // The tapped value is passed on directly instead of being read from the draft, because typing
    // during the wait clears the stored selection. Only the pictures are taken from the later
    // draft.
    if (!multiSelect) void leave((draft) => ({ selected: [value], ...picturesOf(draft) }))
  }

  // The text is the whole answer without options, an addition where several may be chosen, and
  // otherwise an answer of its own.
  const textLabel = options.length === 0 ? '你的回答' : multiSelect ? '补充说明(选填)' : '其他回答'
  // Words of one's own stand in place of a single choice.
  const type = (typed: string) => write(multiSelect ? { typed } : { typed, selected: [] })
  return (
    <section ref={ignoreEarlyTaps} className={styles.request} aria-labelledby={id}>
      <div className={own.head}>
        {tr('助理提问')}
        <IconButton
          ref={takesFocus ? takeFocus : undefined}
          icon="minus"
          size={18}
          label={tr('最小化，先看聊天')}
          onMouseDown={preventButtonFocusSteal}
          onClick={onFold}
        />
      </div>
      <div className={styles.content}>
        <h2 id={id} className={styles.title}>
          {request.question || tr('请选择')}
        </h2>
        {imageBase64 && (
          <GivenPicture
            className={own.image}
            src={`data:${imageMediaType};base64,${imageBase64}`}
            alt={tr('需要你看一眼的页面截图')}
          />
        )}
        {options.length > 0 && (
          <QuestionOptions
            options={options}
            multiple={multiSelect}
            selected={selected}
            busy={isWaiting}
            onChoose={choose}
          />
        )}
        {takesText && (
          <div ref={keepFree} className={own.free}>
            <TextArea label={tr(textLabel)} value={typed} onChange={type} placeholder={tr('在这里输入')} />
          </div>
        )}
        <AnswerImages
          images={images}
          place={[account, 'answer', questionId]}
          auth={auth}
          onChange={(change) => {
            // The user may have gone on writing while a picture was read.
            const now = answerDrafts.get(questionId) ?? blank
            // Applied to the pictures stored at this moment, so those that finish one after
            // another add up.
            answerDrafts.keep(questionId, withImages(now, change(now.images ?? [])))
          }}
          onExpect={(arrival) => expectPictures(questionId, arrival)}
        />
        <p className={styles.hint}>{tr('任务会一直等你选择,不会超时;发送新消息会跳过此问题。')}</p>
      </div>
      <LostImages draft={draft} />
      {error && (
        <p role="alert" className={styles.error}>
          {tr(error)}
        </p>
      )}
      <div ref={keepFree} className={styles.choices}>
        <Button
          disabled={isWaiting}
          onMouseDown={preventButtonFocusSteal}
          onClick={() => void leave(() => ({ selected: [] }), { isSkip: true })}
        >
          {tr('跳过')}
        </Button>
        {(takesText || multiSelect) && (
          <Button
            kind="primary"
            busy={isWaiting}
            disabled={!typed.trim() && selected.length === 0 && images.length === 0}
            onMouseDown={preventButtonFocusSteal}
            onClick={() => void leave((draft) => writtenAnswer(draft, options))}
          >
            {takesText ? tr('发送') : `${tr('确认')}（${selected.length}）`}
          </Button>
        )}
      </div>
    </section>
  )
}

interface MiniBarProps {
  /**
   * Only the wording is needed, so the bar can also stand for something that isn't a full
   * QuestionRequest, with an icon to match.
   */
  request: Pick<QuestionRequest, 'question'>
  icon?: IconName
  onUnfold: () => void
  takesFocus?: boolean
}

/** The question in one line, so that the chat can be read. */
export function QuestionMiniBar({ request, icon = 'quote', onUnfold, takesFocus }: MiniBarProps) {
  const tr = useTr()
  return (
    <button
      ref={takesFocus ? takeFocus : undefined}
      type="button"
      className={own.folded}
      onMouseDown={preventButtonFocusSteal}
      onClick={onUnfold}
    >
      <Icon name={icon} size={16} full />
      <span className={own.question}>{request.question || tr('请选择')}</span>
      <span className={own.resume}>{tr('继续选择')}</span>
    </button>
  )
}

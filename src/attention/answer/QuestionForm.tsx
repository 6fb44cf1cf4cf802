import { useId } from 'react'
import { keepFieldFocus } from '#composer/keepFieldFocus.ts'
import { useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { TextArea } from '#ui/kit/TextField.tsx'
import { useStore } from '#ui/useStore.ts'
import { AnswerImages } from './AnswerImages.tsx'
import { type AnswerDraft, answerDrafts } from './answerDrafts.ts'
import type { QuestionAnswer, QuestionRequest } from './asks.ts'
import own from './QuestionForm.module.css'
import { QuestionOptions } from './QuestionOptions.tsx'
import styles from './request.module.css'

interface Props {
  questionId: string
  request: QuestionRequest
  /** Why the last answer didn't arrive. */
  error?: string
  /** That answer: the form begins with it. */
  unsent?: QuestionAnswer
  onAnswer: (answer: QuestionAnswer) => void
  onFold: () => void
}

/** The assistant asks the user something. */
export function QuestionForm({ questionId, request, error, unsent, onAnswer, onFold }: Props) {
  const tr = useTr()
  const id = useId()
  const kept = useStore(answerDrafts, ({ drafts }) => drafts.get(questionId))
  // A kept draft wins over unsent as a whole; the two are not merged. The unsent answer counts
  // only until the first change, which stores a complete draft made from it.
  const draft: AnswerDraft = kept ?? {
    selected: unsent?.selected ?? [],
    typed: unsent?.freeText ?? '',
    images: unsent?.images,
  }
  const { selected, typed, images = [] } = draft
  // This is false without pictures, and spreading false adds nothing, so such an answer has no
  // images key at all.
  const pictures = images.length > 0 && { images }
  const { options, multiSelect, imageBase64, imageMediaType = 'image/png' } = request
  // A question without options could hardly be answered otherwise, so it gets the text field even
  // where free text isn't allowed.
  const takesText = request.allowFreeText || options.length === 0
  // Trimmed for the answer and for the check on the send button, while the field keeps the text as
  // typed. Three blanks count as nothing: without a choice or a picture the button stays disabled.
  const freeText = typed.trim()
  // Builds on the draft of this render, which suits changes made directly by a tap or a key. A
  // change that arrives later has to read the store again first, as the picture handler below
  // does.
  const write = (changes: Partial<AnswerDraft>) => answerDrafts.keep(questionId, { ...draft, ...changes })
  // The draft is gone before the parent has the answer, so a form that is to begin again after a
  // failure needs it back as unsent.
  const answer = (answer: QuestionAnswer) => {
    answerDrafts.drop(questionId)
    onAnswer(answer)
  }
  // A single choice is sent at once, together with any pictures. Where several are allowed a tap
  // only toggles: with a and b selected, a tap on a leaves b, and a tap on c gives a, b, c. Those
  // wait in the draft for the confirming button.
  const choose = (value: string) => {
    if (!multiSelect) answer({ selected: [value], ...pictures })
    else if (selected.includes(value)) write({ selected: selected.filter((other) => other !== value) })
    else write({ selected: [...selected, value] })
  }

  // The label follows the role of the text: the whole answer without options, an addition to
  // several choices, or another answer in place of a single one.
  const textLabel = options.length === 0 ? '你的回答' : multiSelect ? '补充说明(选填)' : '其他回答'
  const field = { label: tr(textLabel), value: typed, onChange: (typed: string) => write({ typed }) }
  return (
    <section ref={ignoreEarlyTaps} className={styles.request} aria-labelledby={id}>
      <div className={own.head}>
        {tr('助理提问')}
        <IconButton
          icon="minus"
          size={18}
          label={tr('最小化，先看聊天')}
          onMouseDown={keepFieldFocus}
          onClick={onFold}
        />
      </div>
      <div className={styles.content}>
        <h2 id={id} className={styles.title}>
          {request.question || tr('请选择')}
        </h2>
        {imageBase64 && (
          <img
            className={own.image}
            src={`data:${imageMediaType};base64,${imageBase64}`}
            alt={tr('需要你看一眼的页面截图')}
          />
        )}
        {options.length > 0 && (
          <QuestionOptions options={options} multiple={multiSelect} selected={selected} onChoose={choose} />
        )}
        {takesText && (
          <div className={own.free}>
            <TextArea {...field} placeholder={tr('在这里输入')} />
          </div>
        )}
        <AnswerImages
          images={images}
          onChange={(change) => {
            // The user may have gone on writing while a picture was read.
            const now = answerDrafts.get(questionId) ?? draft
            // The change is a function of the current list, so pictures that finish one after
            // another add up instead of starting from the list of an old render.
            answerDrafts.keep(questionId, { ...now, images: change(now.images ?? []) })
          }}
        />
        <p className={styles.hint}>{tr('任务会一直等你选择,不会超时;发送新消息会跳过此问题。')}</p>
      </div>
      {error && (
        <p role="alert" className={styles.error}>
          {tr(error)}
        </p>
      )}
      <div className={styles.choices}>
        <Button onMouseDown={keepFieldFocus} onClick={() => answer({ selected: [] })}>
          {tr('跳过')}
        </Button>
        {(takesText || multiSelect) && (
          <Button
            kind="primary"
            disabled={!freeText && selected.length === 0 && images.length === 0}
            onMouseDown={keepFieldFocus}
            onClick={() => answer({ selected, ...(freeText && { freeText }), ...pictures })}
          >
            {takesText ? tr('发送') : `${tr('确认')}（${selected.length}）`}
          </Button>
        )}
      </div>
    </section>
  )
}

/** The question in one line, so that the chat can be read. */
export function FoldedQuestion({ request, onUnfold }: Pick<Props, 'request'> & { onUnfold: () => void }) {
  const tr = useTr()
  return (
    <button type="button" className={own.folded} onMouseDown={keepFieldFocus} onClick={onUnfold}>
      <Icon name="quote" size={16} full />
      <span className={own.question}>{request.question || tr('请选择')}</span>
      <span className={own.resume}>{tr('继续选择')}</span>
    </button>
  )
}

/*
 * The page on which a post is written. The draft isn't held here but in the host's composing
 * store: the page reads it through useStore, and typing, picking, removing and choosing an
 * audience all go back to that store. Posting hands the draft over and calls onClose only if the
 * store accepted it. Leaving goes through a question instead, and drops the draft when the answer
 * is yes.
 */
import { useEffect, useRef } from 'react'
import { writeOn } from '#composer/composerText.ts'
import { useFittedHeight } from '#composer/useFittedHeight.ts'
import { useTr } from '#i18n/locale.ts'
import { DraftThumb } from '#media/cards/DraftThumb.tsx'
import { openMediaPicker } from '#media/picker/openMediaPicker.ts'
import { pickerPreset } from '#media/picker/options/pickerOptions.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { useLeaveQuestion } from '#ui/layers/leaving.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { useQuestions } from '../card/useQuestions.ts'
import { useMomentsHost } from '../MomentsHost.ts'
import { PlayMark } from '../media/MomentVideoTeaser.tsx'
import type { MomentPick } from '../queue/picks.ts'
import { momentLimits } from '../records/moment.ts'
import { canPost, isEmpty } from './Composing.ts'
import styles from './compose.module.css'
import { MomentVisibilitySheet } from './MomentVisibilitySheet.tsx'
import { useVisibilityTexts } from './useAudience.ts'

const focusDelayMs = 60

interface Props {
  onBack: () => void
  /** The post is on its way. */
  onClose: () => void
}

/** Where a post is written. */
export function MomentCompose({ onBack, onClose }: Props) {
  const tr = useTr()
  const { moments } = useMomentsHost()
  const { asksToDiscard } = useQuestions()
  const { composing } = moments
  // The field has no length limit of its own. A text that is too long stays in the draft, and
  // canPost keeps the button disabled until it is shortened.
  const draft = useStore(composing)
  const { labelOf } = useVisibilityTexts()
  // Holds no choice, only whether the sheet is open: the value passed to open is ignored, and the
  // sheet reads visibility and audience from the draft.
  const choosing = useOver()
  const field = useRef<HTMLTextAreaElement>(null)
  // Clearing the timer keeps writeOn from being called after the page has gone.
  useEffect(() => {
    const timer = setTimeout(() => writeOn(field.current), focusDelayMs)
    return () => clearTimeout(timer)
  }, [])
  // A draft without picks whose text is only spaces counts as empty and goes without a question.
  // drop runs even then, because it also removes the kept form and recalls the draft from the
  // queue. If the user says no, the draft stays as it is.
  useLeaveQuestion(true, async () => {
    const mayGo = isEmpty(draft) || (await asksToDiscard())
    if (mayGo) composing.drop()
    return mayGo
  })
  const { audience, picks, text, visibility } = draft
  useFittedHeight(field, text)
  // The picker is told how many picks there are already. The draft may change while it is open, so
  // the merging is left to composing.add, which starts from the picks the store holds by then.
  // Nothing picked means no change.
  const add = async () => {
    const { items } = await openMediaPicker(pickerPreset('moments', { staged: picks.length }))
    if (items.length > 0) composing.add(items)
  }
  // A video fills the post by itself: one video hides the add button just as the full number of
  // images does.
  const hasRoom = picks.length < momentLimits.images && !picks.some(({ kind }) => kind === 'video')
  return (
    <div className={styles.page}>
      <PageHeader
        title={tr('发朋友圈')}
        closes
        backLabel={tr('取消')}
        onBack={onBack}
        actions={
          <Button
            kind="primary"
            size="pill"
            disabled={!canPost(draft)}
            onClick={() => composing.post() && onClose()}
          >
            {tr('发表')}
          </Button>
        }
      />
      <div className={styles.content}>
        <Card>
          <div className={styles.write}>
            <textarea
              ref={field}
              className={styles.field}
              value={text}
              placeholder={tr('这一刻的想法…')}
              aria-label={tr('这一刻的想法…')}
              onChange={(event) => composing.write(event.target.value)}
            />
            <div className={styles.picks}>
              {picks.map((pick) => (
                <Preview key={pick.key} pick={pick} onRemove={() => composing.removePick(pick.key)} />
              ))}
              {hasRoom && (
                <button
                  type="button"
                  className={styles.add}
                  aria-label={tr('添加图片或视频')}
                  onClick={() => void add()}
                >
                  <Icon name="plus" size={24} />
                </button>
              )}
            </div>
          </div>
        </Card>
        <Card>
          <Row
            icon="users"
            title={tr('谁可以看')}
            value={labelOf(visibility, audience)}
            short
            onClick={() => choosing.open(true)}
          />
        </Card>
        <p className={styles.hint}>{tr('最多 9 张图,或 1 段视频;发出后只有你能删除。')}</p>
      </div>
      <Opened over={choosing}>
        {(_, close) => (
          <MomentVisibilitySheet
            value={visibility}
            audience={audience}
            onClose={close}
            onDone={composing.setVisibility}
          />
        )}
      </Opened>
    </div>
  )
}

/**
 * A pick may have no url yet, such as one restored from the album after a restart, until Composing
 * has found a picture for it. Its tile then shows no thumbnail but can already be removed.
 */
function Preview({ pick, onRemove }: { pick: MomentPick; onRemove: () => void }) {
  const tr = useTr()
  return (
    <div className={styles.pick}>
      {pick.url && <DraftThumb url={pick.url} />}
      {pick.kind === 'video' && <PlayMark />}
      <button type="button" className={styles.remove} aria-label={tr('移除')} data-once onClick={onRemove}>
        <Icon name="close" size={12} />
      </button>
    </div>
  )
}

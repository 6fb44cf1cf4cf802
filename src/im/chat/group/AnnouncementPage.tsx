/*
 * Shows a group's announcement and lets those who may edit it write a new one. The draft lives in
 * the `forms` store under a key with the conversation, so it outlasts the page. Beside the text it
 * holds `base`, the announcement it was written over, and `sent`, the last one handed over for
 * publishing; a published text that is neither comes from somebody else.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { textOf } from '#shared/records.ts'
import { unitLimitCounter } from '#shared/text/codePoints.ts'
import { Button } from '#ui/kit/Button.tsx'
import { countNote } from '#ui/kit/countNote.ts'
import { Notice } from '#ui/kit/Notice.tsx'
import { TextArea } from '#ui/kit/TextField.tsx'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import type { ChatPageProps } from '../layers/ChatPages.tsx'
import { ChatSubpage } from '../page/ChatSubpage.tsx'
import styles from './group.module.css'
import { useGroup } from './useGroup.ts'
import { useRefusal } from './useRefusal.ts'

const longest = 500

/** What the group tells everybody; its owner and admins write it. */
export function AnnouncementPage({ onBack }: ChatPageProps<'announcement'>) {
  const tr = useTr()
  const { forms } = useIm().messaging
  const { forMembers, group, info, mayEdit } = useGroup()
  const form = `announcement ${group.conv}`
  const published = info?.announcement ?? ''
  const [isEditing, setIsEditing] = useState(false)
  const { error, tell } = useRefusal()
  const [isSaving, setIsSaving] = useState(false)
  /** What was written, over which announcement, and what may be there by now although no answer came. */
  const { base = published, sent, text = published } = useStore(forms, () => forms.get(form)) ?? {}
  const typed = textOf(text)
  const count = unitLimitCounter(typed, longest)
  const write = (text: string) => {
    tell()
    // Text that equals the published one is no draft, so nothing is kept of it.
    if (text === published) forms.drop(form)
    else forms.keep(form, { text, base, sent })
  }
  const publish = async () => {
    setIsSaving(true)
    const newest = await group.loadGroupInfo()
    // Whoever writes over somebody else's words has read them.
    if (newest && ![published, sent].includes(newest.announcement)) return setIsSaving(false)
    const told = forMembers(typed.trim())
    // Kept before the request, so that a lost answer doesn't make one's own words look like
    // another's. The stored form is spread over the defaults to save what was typed during the
    // load.
    forms.keep(form, { text: typed, base, ...forms.get(form), sent: told })
    const problem = await group.publishAnnouncement(told)
    setIsSaving(false)
    tell(problem)
    if (problem !== undefined) return
    // What was typed on meanwhile changes the announcement that is now there.
    const { text = typed } = forms.get(form) ?? {}
    // If "A" was published and the field now says "AB", "AB" stays as a draft over "A" and the
    // editor stays open.
    if (text !== typed) return forms.keep(form, { text, base: told })
    forms.drop(form)
    setIsEditing(false)
  }
  const edit = () => {
    tell()
    setIsEditing(true)
  }
  const action = isEditing ? (
    <Button kind="text" busy={isSaving} disabled={count.over} onClick={() => void publish()}>
      {tr('发布')}
    </Button>
  ) : (
    <Button kind="text" onClick={edit}>
      {tr('编辑')}
    </Button>
  )
  const isOutdated = isEditing && !isSaving && ![base, sent].includes(published)
  return (
    <ChatSubpage title={tr('群公告')} actions={mayEdit && action} onBack={onBack}>
      <div className={styles.content}>
        {isOutdated && (
          <Notice>{tr('公告已被别人修改，现在的内容如下。你写的还在下面，发布后会替换它。')}</Notice>
        )}
        {(isOutdated || !isEditing) && <p className={styles.announcement}>{published || tr('(暂无公告)')}</p>}
        {isEditing && (
          <TextArea
            label={tr('群公告')}
            labelHidden
            autoFocus
            rows={6}
            placeholder={tr('群公告(清空保存=撤下)')}
            value={typed}
            {...countNote(count)}
            {...(error && { error })}
            onChange={write}
          />
        )}
      </div>
    </ChatSubpage>
  )
}

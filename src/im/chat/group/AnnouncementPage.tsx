import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { keyValue } from '#platform/keyValue.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextArea } from '#ui/kit/TextField.tsx'
import { KeptForm } from '../../data/KeptForm.ts'
import type { ChatPageProps } from '../layers/ChatPages.tsx'
import { ChatSubpage } from '../page/ChatSubpage.tsx'
import styles from './group.module.css'
import { keepTypedOn } from './keepTypedOn.ts'
import { useGroup } from './useGroup.ts'
import { useRefusal } from './useRefusal.ts'

const longest = 500

/** What the group tells everybody; its owner and admins write it. */
export function AnnouncementPage({ onBack }: ChatPageProps<'announcement'>) {
  const tr = useTr()
  const { group, info, mayEdit, me } = useGroup()
  const [draft] = useState(() => new KeptForm(keyValue, me, `announcement ${group.conv}`))
  const [typed, setTyped] = useState<string>()
  const { error, tell } = useRefusal()
  const [isSaving, setIsSaving] = useState(false)
  const publish = async () => {
    setIsSaving(true)
    const problem = await group.publishAnnouncement(typed!)
    setIsSaving(false)
    tell(problem)
    if (problem !== undefined) return
    keepTypedOn(draft, typed!)
    setTyped((text) => (text === typed ? undefined : text))
  }
  const published = info?.announcement ?? ''
  const edit = () => {
    tell()
    // What was begun for another announcement than today's isn't taken up again.
    const { base, text } = draft.read()
    setTyped(typeof text === 'string' && base === published ? text : published)
  }
  const write = (text: string) => {
    tell()
    setTyped(text)
    draft.write(text === published ? {} : { text, base: published })
  }
  const action =
    typed === undefined ? (
      <Button kind="text" onClick={edit}>
        {tr('编辑')}
      </Button>
    ) : (
      <Button kind="text" busy={isSaving} onClick={() => void publish()}>
        {tr('发布')}
      </Button>
    )
  return (
    <ChatSubpage title={tr('群公告')} actions={mayEdit && action} onBack={onBack}>
      <div className={styles.content}>
        {typed === undefined ? (
          <p className={styles.announcement}>{published || tr('(暂无公告)')}</p>
        ) : (
          <TextArea
            label={tr('群公告')}
            labelHidden
            autoFocus
            rows={6}
            maxLength={longest}
            placeholder={tr('群公告(清空保存=撤下)')}
            value={typed}
            error={error}
            onChange={write}
          />
        )}
      </div>
    </ChatSubpage>
  )
}

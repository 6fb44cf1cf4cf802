/*
 * Edits the persona in a single field. The state lives in the AssistantPersona given from above:
 * the field passes what is typed to type, the buttons call save and discard, and the new snapshot
 * comes back through useStore. The file is loaded when the computer is there, and until one has
 * come NoAnswer takes the whole place. A locked file turns off both the field and the save button.
 */
import { useEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { HostReach } from '#relay/multiNodeController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { TextArea } from '#ui/kit/TextField.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import { NewerText } from '../NewerText.tsx'
import { type AssistantPersona, isLocked } from './AssistantPersona.ts'
import styles from './AssistantSettingsPage.module.css'
import type { PersonaFile } from './assistantRecords.ts'
import { NoAnswer } from './NoAnswer.tsx'

export function PersonaPane({ persona, reach }: { persona: AssistantPersona; reach: HostReach }) {
  const tr = useTr()
  const confirm = useConfirm()
  const { file, draft, isNewer, isSaving, saved } = useStore(persona)
  useEffect(() => {
    if (reach === 'there') void persona.load()
  }, [persona, reach])
  if (!file)
    return (
      <NoAnswer
        reach={reach}
        isWaiting={file === undefined}
        tooOld="这台电脑的 Pemberlo 版本还不支持远程编辑人格，升级后可用。"
        onRetry={() => void persona.load()}
      />
    )
  // Asks first, since discard replaces what was typed with the computer's text once that has been
  // read.
  const discard = async () => {
    const question = { message: tr('放弃未保存的修改？'), confirmText: tr('重新读取'), danger: true }
    if (await confirm(question)) await persona.discard()
  }
  const isReadOnly = isLocked(file)
  // A locked file is shown as it is, even if a draft was kept from before. Otherwise the draft
  // wins, also an empty one: ?? lets '' through, so a user who clears the field doesn't see the
  // old text return.
  const text = isReadOnly ? file.text : (draft ?? file.text)
  return (
    <>
      <PersonaBanner {...file} />
      <div className={styles.persona}>
        {isNewer && !isReadOnly && <NewerText text={file.text} />}
        <TextArea
          label={tr('人格')}
          labelHidden
          rows={10}
          value={text}
          placeholder={tr('它是谁、说话什么口吻、有哪些偏好…')}
          disabled={isReadOnly}
          onChange={persona.type}
        />
      </div>
      <div className={styles.foot}>
        <span className={styles.length}>{text.length + (file.max ? ` / ${file.max}` : '')}</span>
        {!isReadOnly && draft !== undefined && !isSaving && (
          <>
            <span>{tr('尚未保存')}</span>
            <Button kind="text" size="small" onClick={() => void discard()}>
              {tr('重新读取')}
            </Button>
          </>
        )}
        <span role="status" className={saved?.error ? styles.error : undefined}>
          {saved && tr(saved.error ?? '已保存 ✓')}
        </span>
        <Button kind="primary" busy={isSaving} disabled={isReadOnly} onClick={() => void persona.save()}>
          {isSaving ? tr('保存中…') : tr('保存')}
        </Button>
      </div>
    </>
  )
}

/**
 * An unreadable file is told of first, whether or not it is truncated as well. A file that is
 * absent isn't locked, so its notice may invite the user to write one. With nothing to tell, the
 * result is false, which React renders as nothing.
 */
function PersonaBanner({ state, reason, truncated }: PersonaFile) {
  const tr = useTr()
  if (state === 'unreadable')
    return (
      <Notice tone="danger">
        {tr('人格文件读不出来 —— 它没有丢；在这里保存会覆盖它，请先在电脑上确认')}
        {reason && `（${reason}）`}
      </Notice>
    )
  if (state === 'absent') return <Notice>{tr('这台电脑上还没有人格文件；写点什么保存，它就有了。')}</Notice>
  return (
    truncated && (
      <Notice tone="warning">
        {tr('人格过长，只显示了前一部分 —— 直接保存会丢掉后面的，请在电脑上编辑')}
      </Notice>
    )
  )
}

/*
 * Shows a hint under a voice message that woke no AI, with a button that leads to where the
 * permission can be granted. VoiceHint looks the hint up by seq in the conversation's store and
 * draws nothing without one; Hint words it and chooses where the button goes.
 */
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import type { VoiceWakeHint } from '#shared/im/voiceWakeHints.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useConv, useVisit } from '../ChatContext.ts'
import styles from './ImMessageRow.module.css'

/** Says under a voice message why it woke none of the user's AI colleagues. */
export function VoiceHint({ message: { sender, seq } }: { message: ImMessage }) {
  const { messaging } = useIm()
  const hint = useStore(messaging.voiceAutoWakeHints.of(useConv()), ({ hints }) => hints.get(seq))
  return hint ? <Hint hint={hint} sender={sender} /> : null
}

function Hint({ hint: { singleAgent }, sender }: { hint: VoiceWakeHint; sender: string }) {
  const tr = useTr()
  const { ctl } = useIm()
  const { layers, pages } = useVisit()
  const { displayNameOf } = useContactNameResolver(ctl)
  // Whole sentences with placeholders are translated first and filled afterwards, so that a name
  // never becomes part of the key and a translation may move it.
  const text = singleAgent
    ? '{name} 暂未获「{agent}」免审批权限，本次语音未自动唤醒'
    : '{name} 暂未获群内 AI 免审批权限，本次语音未自动唤醒'
  const grant = () => {
    // When the hint names one AI, the button opens that colleague's layer; otherwise it is about
    // the group's AIs in general, and the group settings open.
    if (singleAgent) layers.show({ kind: 'colleague', colleagueId: singleAgent.colleagueId ?? '' })
    else pages.open({ kind: 'groupSettings' })
  }
  return (
    <p role="status" className={styles.hint}>
      {fillPlaceholders(tr(text), { name: displayNameOf(sender), agent: singleAgent?.name ?? '' })} ·{' '}
      <button type="button" className={styles.act} onClick={grant}>
        {tr('去授权')}
      </button>
    </p>
  )
}

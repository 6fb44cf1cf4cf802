/*
 * Shows the last main conversation with a cloud assistant from the copy mirrored on this phone. An
 * effect reads the session out of the mirror for the account and binding, has it reduced to plain
 * lines and puts them into state. Until there are lines the fallback is rendered, and it stays
 * when the read fails or finds nothing.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { knownAccount } from '#account/knownAccount.ts'
import { PlainAssistantMarkdown } from '#markdown/AssistantMarkdown.tsx'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { CloudIdentity } from '#shared/hosts/cloudIdentity.ts'
import { cloudBindingKey } from '#shared/hosts/hostScope.ts'
import { mainWorkspaceSessionId } from '#shared/hosts/sessionIds.ts'
import { readTranscript } from '../mirror/readTranscript.ts'
import { mirrorScope, SessionMirror } from '../mirror/SessionMirror.ts'
import message from '../render/message/message.module.css'
import { OwnBubble } from '../render/message/own/OwnBubble.tsx'
import styles from './CloudLastChatPreview.module.css'
import { cloudPreviewTranscript, type PreviewLine } from './cloudPreviewTranscript.ts'

interface Props {
  ctl: MultiNodeController
  /** Whose conversation it was. */
  identity: CloudIdentity
  /** Takes its place while it is read, and where this phone has none. */
  fallback: ReactNode
}

/** The last conversation with an assistant in the cloud that can't be reached, to be read only. */
export function CloudLastChatPreview({ ctl, identity, fallback }: Props) {
  const [lines, setLines] = useState<readonly PreviewLine[]>([])
  const account = knownAccount(ctl)
  // The effect depends on this string rather than on the `identity` object, so a new object with
  // an equal binding causes no second read.
  const binding = cloudBindingKey(identity)
  useEffect(() => {
    // A read can't be called off; the cleanup clears this flag so that a late answer for an
    // earlier account or binding is dropped.
    let isWanted = true
    readLastChat(account, binding).then(
      (found) => isWanted && found.length > 0 && setLines(found),
      () => {},
    )
    return () => {
      isWanted = false
    }
  }, [account, binding])
  if (lines.length === 0) return fallback
  return (
    <div className={styles.scroller}>
      <div className={`chat-scale ${styles.thread}`}>
        {lines.map(({ key, role, text }) =>
          role === 'user' ? (
            <div key={key} className={message.mine}>
              <OwnBubble>
                <div className={message.plain} dir="auto">
                  {text}
                </div>
              </OwnBubble>
            </div>
          ) : (
            <PlainAssistantMarkdown key={key} text={text} />
          ),
        )}
      </div>
    </div>
  )
}

async function readLastChat(account: string, binding: string) {
  // The binding stands where a computer's host would, so only what was written under the same
  // binding is found.
  const mirror = SessionMirror.forScope(mirrorScope(account, binding, 'workspace'))
  const copy = readTranscript(await mirror.readSession(mainWorkspaceSessionId))
  return copy && copy.hidden !== true ? cloudPreviewTranscript(copy.messages ?? []) : []
}

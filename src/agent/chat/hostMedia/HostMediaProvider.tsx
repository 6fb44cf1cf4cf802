/*
 * Builds one set of media readers for a conversation and hands each to the messages through a
 * context of its own, beside the draft's uploads. Both are made in state initialisers, so the
 * context values stay the same over renders.
 */
import { type ReactNode, useState } from 'react'
import {
  HostAudioSourceContext,
  HostMediaReaderContext,
  HostVideoSourceContext,
  SessionMediaZipContext,
  UploadsContext,
} from '#agent/render/contexts.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { hostMedia } from './hostMedia.ts'

interface Props {
  ctl: MultiNodeController
  chat: ConversationCoordinator
  children: ReactNode
}

/** Lets the messages of a conversation show and play what lies on its computer. */
export function HostMediaProvider({ ctl, chat, children }: Props) {
  // Runs on the first render only: another ctl or chat isn't picked up until the component is
  // mounted anew.
  const [{ read, video, audio, zip }] = useState(() => hostMedia(ctl, chat))
  const [uploads] = useState(() => chat.draft.uploads)
  return (
    <HostMediaReaderContext value={read}>
      <HostVideoSourceContext value={video}>
        <HostAudioSourceContext value={audio}>
          <SessionMediaZipContext value={zip}>
            <UploadsContext value={uploads}>{children}</UploadsContext>
          </SessionMediaZipContext>
        </HostAudioSourceContext>
      </HostVideoSourceContext>
    </HostMediaReaderContext>
  )
}

/*
 * Ties the hosted chat of a sign-in to this phone's clock, storage, consent and voice, and tells
 * it of a return when the app becomes active or the network changes and isn't down.
 */
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { systemClock } from '#platform/clock.ts'
import { keyValue } from '#platform/keyValue.ts'
import { network } from '#platform/network.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { ensureAiConsent } from '#shared/account/aiConsent.ts'
import { autoReadAiMessage } from '#voice/speech/speaker.ts'
import { imageDraftStore } from '../chat/sending/enclosures/ImageDraftStore.ts'
import { HostedChat, type HostedChatSurroundings } from './HostedChat.ts'

const thisPhone: HostedChatSurroundings = {
  clock: systemClock,
  storage: keyValue,
  images: imageDraftStore,
  consents: ensureAiConsent,
  readAloud: autoReadAiMessage,
  onReturn(listener) {
    const stops = [
      onAppActiveChange((active) => active && listener()),
      network.onChange(() => network.isDown() || listener()),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  },
}

export const hostedChatFor = perSignIn(
  (_ctl: MultiNodeController, _account, signIn) => new HostedChat(signIn, thisPhone),
)

import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'

/** What the messaging needs of the app-wide controller. */
export type MessagingController = Pick<
  MultiNodeController,
  'account' | 'httpAuth' | 'imSend' | 'imStatus' | 'onIm' | 'onImStatus' | 'onOa' | 'username'
>

export type MessagingSignIn = SignedIn<MessagingController>

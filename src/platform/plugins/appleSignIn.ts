import { isIos, nativePlugin } from '../native.ts'

/** Sign in with Apple, and sign-in pages of others in a session of the system's browser. */
interface AppleSignInPlugin {
  authorize(request: {
    nonce: string
  }): Promise<{ state: string; identityToken?: string; authorizationCode?: string }>
  webAuth(request: {
    url: string
    callbackScheme: string
    ephemeral: boolean
  }): Promise<{ state: string; url?: string }>
}

let handle: AppleSignInPlugin | undefined

export function appleSignInPlugin() {
  if (isIos) handle ??= nativePlugin<AppleSignInPlugin>('AppleSignIn')
  return handle
}

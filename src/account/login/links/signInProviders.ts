/*
 * Names the outside sign-in services and picks those on offer for a platform. On iOS without the
 * Apple plugin the list is empty, so Google isn't offered alone there.
 */
import { nativePlatform, nativePlugin } from '#platform/native.ts'
import { overseasSignInMethods, type SignInConfig } from '#shared/account/loginConfig.ts'

export type Provider = 'apple' | 'google'

export const providerLabel: Record<Provider, string> = {
  apple: '通过 Apple 登录',
  google: '使用 Google 账号继续',
}

/**
 * The platform is tested first, so the plugin is looked up on iOS only.
 */
const appleSignInAvailable = () => nativePlatform === 'ios' && nativePlugin('AppleSignIn') !== undefined

/** The other services that this phone can sign in with, in their order. */
export const signInProviders = (
  options: Pick<SignInConfig, 'presentation' | 'methods'>,
  platform: string = nativePlatform ?? 'web',
  appleSupported = appleSignInAvailable(),
): Provider[] => (platform === 'ios' && !appleSupported ? [] : overseasSignInMethods(options, platform))

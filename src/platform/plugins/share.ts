import type { ShareOptions } from '@capacitor/share'

/** Opens the phone's own share sheet. */
export async function shareNatively(payload: ShareOptions) {
  const { Share } = await import('@capacitor/share')
  await Share.share(payload)
}

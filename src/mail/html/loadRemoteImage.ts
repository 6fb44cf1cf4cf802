import { pictureTypeOf } from '#media/capture/imagePayload.ts'
import { type MailDirectPlugin, mailDirectPlugin } from '#platform/plugins/mailDirect.ts'
import { base64ToBytes } from '#shared/text/base64.ts'

const maxLength = 2_800_000

/** Has the phone fetch a picture for a mail; the answer is a "data:" address whose bytes are what it says. */
export async function loadRemoteImage(
  url: string,
  plugin: Pick<MailDirectPlugin, 'remoteImage'> | undefined = mailDirectPlugin(),
): Promise<string> {
  const dataUrl = (await plugin?.remoteImage({ url }))?.dataUrl
  const isSmall = typeof dataUrl === 'string' && dataUrl.length <= maxLength
  const [, type, data] =
    (isSmall && /^data:(image\/(?:png|jpeg|gif|webp));base64,([A-Za-z\d+/]+={0,2})$/.exec(dataUrl)) || []
  if (!isSmall || !type || !data) throw new Error('Invalid image response')
  if (pictureTypeOf(base64ToBytes(data.slice(0, 16))) !== type) throw new Error('Invalid image content')
  return dataUrl
}

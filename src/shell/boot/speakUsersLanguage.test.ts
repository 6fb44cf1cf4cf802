/*
 * Checks that failures from the account and relay code read as English once speakUsersLanguage has
 * handed over the locale and the translator. Each row causes one failure and compares the whole
 * sentence, including causes that start out in Chinese and have to be translated within it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { withCause } from '#account/authReplies.ts'
import { prepareEnglish, setLocale } from '#i18n/locale.ts'
import { errorMessage, HostReplyError } from '#relay/errors.ts'
import { PermissionModes } from '#relay/hosts/PermissionModes.ts'
import { setRequestLanguage } from '#relay/http/requestLanguage.ts'
import { AccountKeyError } from '#relay/socket/accountKey.ts'
import { type UploadHost, uploadOriginalImages } from '#relay/transfer/imageUpload.ts'
import { ImageUploadStateError, imageUploadErrorText } from '#relay/transfer/imageUploadErrors.ts'
import { speakUsersLanguage } from './speakUsersLanguage.ts'

// English is awaited here, so no row asks for a text before it has loaded.
beforeAll(async () => {
  setLocale('en')
  await prepareEnglish()
  speakUsersLanguage()
})
// Leaves a translator that returns the Chinese as it is, so English doesn't outlast these tests in
// the shared module.
afterAll(() => setRequestLanguage({ locale: () => 'zh', tr: (chinese) => chinese }))

/**
 * Setting the mode isn't awaited: the offline error comes out of waitForPermissionModeSave,
 * wrapped in the sentence that the row expects.
 */
async function unsavedMode() {
  const command = () => Promise.reject(new Error('该电脑已离线'))
  const modes = new PermissionModes({ cloudTargets: new Map(), changed: () => {}, host: 'mac', command })
  void modes.setPermissionMode()
  return modes.waitForPermissionModeSave('mac').catch(errorMessage)
}

/**
 * The empty list is below the minimum of one image, so this rejects.
 */
const tooFewImages = () =>
  uploadOriginalImages({ isCurrent: () => true } as UploadHost, { sessionId: 's', world: 'code' }, [], {
    requestId: 'r',
  })

test.each([
  ['the account key', () => new AccountKeyError(503).message, 'Account channel key unavailable (HTTP 503)'],
  [
    'an image that the computer refused',
    () => imageUploadErrorText(new HostReplyError('busy disk')),
    "The computer didn't accept this image (busy disk). Your draft is kept.",
  ],
  [
    'an unconfirmed upload, with its reason',
    () => imageUploadErrorText(new ImageUploadStateError('无效上传状态')),
    "The image upload wasn't confirmed. Your draft is kept: Invalid upload state",
  ],
  [
    'a permission mode that was not saved',
    unsavedMode,
    "The permission setting wasn't saved, so this message wasn't sent. Choose the permission mode again and retry: This computer is offline",
  ],
  ['too few images', () => tooFewImages().catch(errorMessage), 'Choose 1–99 images'],
  [
    'a relay that took too long',
    () => withCause('连不上服务器：{cause}', '请求超时'),
    "Couldn't reach the server: Request timed out",
  ],
])('%s speaks English', async (_, text, english) => expect(await text()).toBe(english))

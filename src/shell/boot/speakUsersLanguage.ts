import { currentLocale, tr } from '#i18n/locale.ts'
import { setRequestLanguage } from '#relay/http/requestLanguage.ts'

/** Lets requests ask and report in the user's language. */
export const speakUsersLanguage = () => setRequestLanguage({ locale: currentLocale, tr })

import { tr } from '#i18n/locale.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { AccountController } from '#relay/http/signIn.ts'
import { noteTags, saveTextToNotebook } from '#shared/notebook/saveText.ts'
import { mediaLines } from '#shared/transcript/attachments/mediaLines.ts'
import { showToast } from '../layers/toast.ts'
import { errorMessageOf } from './share.ts'

/** Saves a text as a new note and tells how that went; it never fails to its caller. */
export async function saveToNotebookWithToast(
  ctl: AccountController,
  tag: '来自于AI' | '来自于聊天',
  text: string,
) {
  try {
    const auth = ctl.httpAuth()
    if (!auth) throw new Error('请先登录')
    const account = accountKeyOf(ctl)
    await saveTextToNotebook({ account, baseUrl: auth.base, token: auth.token }, tag, text)
    // What an answer presents stays on its computer; in a chat files are messages of their own.
    const hasFiles = tag === noteTags.ai && mediaLines(text, true).some(({ media }) => media)
    showToast(tr(hasFiles ? '已保存到笔记本，不含图片和文件' : '已保存到笔记本'))
  } catch (failure) {
    // Browsers word a missing line in their own way.
    const message = failure instanceof TypeError ? '网络错误' : errorMessageOf(failure)
    showToast(tr(message || '保存失败'))
  }
}

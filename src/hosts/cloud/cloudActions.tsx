/*
 * Puts a question before the two orders that destroy or interrupt something, and reaches the
 * instance only after a truthy answer. The returned promise covers the order as well as the
 * dialog, so a caller that awaits it also gets a rejection of the order.
 */
import type { Translate } from '#shared/text/translate.ts'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import type { CloudInstance } from './CloudInstance.ts'

/** Deletes the assistant in the cloud after the user has read what that means. */
export async function unregisterCloud(instance: CloudInstance, tr: Translate) {
  const isMeant = await confirmDialog({
    title: tr('注销云 Nimbra？'),
    message: (
      <>
        <p>{tr('注销后，你的云 Nimbra 中的所有文件、资料和对话记录都将永久清除，无法恢复。')}</p>
        <p>{tr('这不会注销你的 Pemberlo 账号，也不会删除电脑上的文件。')}</p>
      </>
    ),
    confirmText: tr('确认注销并清除全部资料'),
    danger: true,
  })
  if (isMeant) await instance.unregister()
}

export async function restartCloud(instance: CloudInstance, tr: Translate) {
  const isMeant = await confirmDialog({
    title: tr('重启云 Nimbra？'),
    message: tr('文件和对话都会保留，正在进行的任务会被中断。'),
    confirmText: tr('重启'),
  })
  if (isMeant) await instance.restart()
}

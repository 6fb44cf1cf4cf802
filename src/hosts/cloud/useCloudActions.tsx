import { useTr } from '#i18n/locale.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import type { CloudInstance } from './CloudInstance.ts'
import { useCloudOrders } from './useCloudOrders.ts'

/** What is done to an assistant in the cloud only after a question. */
export function useCloudActions(instance: CloudInstance) {
  const tr = useTr()
  const confirm = useConfirm()
  const orders = useCloudOrders(instance)
  return {
    async restart() {
      const isMeant = await confirm({
        title: tr('重启云 Nimbra？'),
        message: tr('文件和对话都会保留，正在进行的任务会被中断。'),
        confirmText: tr('重启'),
      })
      if (isMeant) await orders.restart()
    },

    /** Deletes it, with all that is in it. */
    async unregister() {
      const isMeant = await confirm({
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
      if (isMeant) await orders.unregister()
    },
  }
}

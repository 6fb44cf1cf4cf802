/*
 * Shows how one batch of additions stands, from the names on their way to the outcome. It keeps no
 * state: the buttons appear once the batch is no longer pending, and hand its id to the additions
 * store, which retries or closes it.
 */
import { useTr } from '#i18n/locale.ts'
import { counted } from '#shared/text/translate.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { tellNews } from '#ui/tellNews.ts'
import type { MemberAddBatch } from '../../data/groups/MemberAdditions.ts'
import { useIm } from '../../Im.ts'
import styles from './ChatNotices.module.css'

/** How the adding of people to a group goes. */
export function InviteNotice({ batch }: { batch: MemberAddBatch }) {
  const tr = useTr()
  const { additions } = useIm().messaging.groups
  const { added, failed, id, isPending, targets, title } = batch
  const outcome = isPending ? tr('正在添加成员…') : `${tr('已拉入')} ${counted(added, tr('人'))}`
  // Shown only when the batch is through and somebody failed. With three targets and one failure
  // the line has the number 1, that name and its error; with no failure it lists the three
  // targets.
  const failures = failed.map(({ error, name }) => `${name} (${error})`).join('、')
  return (
    <div ref={tellNews} className={`${styles.line} ${styles.addition}`} role="status">
      <bdi className={styles.group}>{title}</bdi> {outcome}
      <p className={styles.people}>
        {isPending || failed.length === 0
          ? targets.map(({ name }) => name).join('、')
          : `${failed.length} ${tr('人失败')}: ${failures}`}
      </p>
      {!isPending && (
        <div ref={ignoreEarlyTaps} className={styles.actions}>
          {failed.length > 0 && (
            <Button size="small" onClick={() => additions.retry(id)}>
              {tr('重试失败成员')}
            </Button>
          )}
          <Button size="small" kind="text" onClick={() => additions.close(id)}>
            {tr('关闭')}
          </Button>
        </div>
      )}
    </div>
  )
}

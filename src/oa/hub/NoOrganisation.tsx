/*
 * Fills one card with one of three states: a failure with a way to retry, an empty list with a way
 * to found an organisation, or loading. The state is read through useOaOrgs, and the joining
 * controller of the same ctl refreshes it. An error is looked at first, so that a failed load
 * doesn't pass for an empty list.
 */
import { useTr } from '#i18n/locale.ts'
import { useOaOrgs } from '#people/organisations/useOaOrgs.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { useRetries } from '#ui/useRetries.ts'
import { joiningFor } from './Joining.ts'
import styles from './NoOrganisation.module.css'

interface Props {
  ctl: MultiNodeController
  onCreate: () => void
}

/** Says why no organisation can be shown, and how to get to one. */
export function NoOrganisation({ ctl, onCreate }: Props) {
  const tr = useTr()
  const { error, loaded, loading, orgs } = useOaOrgs(ctl)
  const joining = useController(ctl, joiningFor)
  // Retrying on its own goes through the same refresh as the button, and only matters while an
  // error is set.
  useRetries(Boolean(error), joining.refresh)
  // Compared with the error below: when both read the same, the sentence appears once, as the
  // headline.
  const trouble = tr('企业信息暂时无法加载')
  return (
    <div className={styles.place}>
      <Section title={tr('企业办公')}>
        <Card>
          <div className={styles.content}>
            {error ? (
              <>
                <strong>{trouble}</strong>
                {error !== trouble && <p>{error}</p>}
                <Button busy={loading} onClick={() => void joining.refresh()}>
                  {tr(loading ? '加载中…' : '重试')}
                </Button>
              </>
            ) : loaded && orgs.length === 0 ? (
              <>
                <strong>{tr('还没有加入任何企业')}</strong>
                <p>{tr('创建或加入企业后，可使用审批、考勤和成员管理等功能。')}</p>
                <Button kind="primary" onClick={onCreate}>
                  {tr('创建企业')}
                </Button>
                <small>{tr('也可以让别的企业的管理员邀请你 —— 对方发出邀请后,这里会出现「加入」卡片')}</small>
              </>
            ) : (
              <p role="status">{tr('正在加载企业信息…')}</p>
            )}
          </div>
        </Card>
      </Section>
    </div>
  )
}

/*
 * Shows the installed version, links to texts about the app and, on Android, the controls for
 * updating. What it shows comes from useAppUpdate, and its buttons call back into the same update
 * store, whose changes then render the page again. Checking and downloading have separate busy
 * states, so one can run while the other button stays usable.
 */
import { openLegalPage } from '#account/legalPages.ts'
import { useTr } from '#i18n/locale.ts'
import { isAndroid, isIos, isWebBuild } from '#platform/native.ts'
import { openExternal } from '#platform/openExternal.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { CardsPage } from '#ui/panes/CardsPage.tsx'
import type { MePageProps } from '../pages.ts'
import { useAppUpdate } from './appUpdateFor.ts'
import { DownloadProgress } from './DownloadProgress.tsx'
import styles from './VersionPage.module.css'

/** Which version runs, and what there is to read about the app. */
export function VersionPage({ ctl, onOpen, onBack }: MePageProps) {
  const tr = useTr()
  const { update, version, release, newer, isChecking, download } = useAppUpdate(ctl)
  // Taken from the release and not from the newer one, so the link doesn't depend on an update
  // being available. On iOS the row is left out.
  const homepage = isIos ? undefined : release?.homepage
  // A web build shows a fixed text instead of a number; elsewhere the dots stand in until the
  // version has been read.
  const installed = isWebBuild ? tr('网页版 · 始终最新') : `v${version ?? '…'}`
  // The update button needs a newer release with a url or a homepage, as there would be nothing to
  // open otherwise. The button that checks is there either way.
  return (
    <CardsPage title={tr('版本与更新')} onBack={onBack}>
      <Section>
        <Card>
          <Row
            icon="info"
            short
            title={`${tr('关于')} Pemberlo`}
            value={
              <>
                {installed} {newer && <Tag tone="ai">{tr('新')}</Tag>}
              </>
            }
          />
          <Row icon="book" title={tr('使用说明')} onClick={() => onOpen('guide')} />
          <Row icon="file" title={tr('隐私政策')} leads="out" onClick={() => openLegalPage(ctl, 'privacy')} />
          <Row icon="file" title={tr('用户协议')} leads="out" onClick={() => openLegalPage(ctl, 'terms')} />
          {homepage && (
            <Row icon="globe" title={tr('官网')} leads="out" onClick={() => openExternal(homepage)} />
          )}
        </Card>
      </Section>
      {isAndroid && (
        <Section>
          {newer?.notes && <p className={styles.notes}>{newer.notes}</p>}
          <div className={styles.actions}>
            {newer && (newer.url || newer.homepage) && (
              <Button kind="primary" busy={download !== undefined} onClick={() => void update.doUpdate()}>
                {download ? tr('下载中…') : `${tr('更新到')} v${newer.version}`}
              </Button>
            )}
            <Button busy={isChecking} onClick={() => void update.check()}>
              {tr(isChecking ? '检查中…' : '检查更新')}
            </Button>
          </div>
          <DownloadProgress update={update} />
        </Section>
      )}
    </CardsPage>
  )
}

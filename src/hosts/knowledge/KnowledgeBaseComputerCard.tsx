/*
 * Shows the chosen computer on a card, and opens a sheet with all hosts when it is tapped. The
 * choice itself belongs to the parent: device comes in, onChoose goes out, and nothing here
 * remembers it. A host's status is a text saying why it can't be used, and the empty text means
 * that it can.
 */
import { useTr } from '#i18n/locale.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Status } from '#ui/kit/Dot.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './KnowledgeBasePage.module.css'
import type { KnowledgeHost } from './knowledgeHosts.ts'

interface Props {
  hosts: readonly KnowledgeHost[]
  device: string | undefined
  onChoose: (device: string) => void
}

/** Whose knowledge bases are shown; a tap leads to those of others. */
export function KnowledgeBaseComputerCard({ hosts, device, onChoose }: Props) {
  const tr = useTr()
  const choosing = useOver()
  const current = hosts.find((host) => host.device === device)
  // A chosen device that is no longer among the hosts counts as offline and goes by its device id.
  // Offline and online appear as a dot on the right, while another status is written out below the
  // name.
  const status = current ? current.status : device && '离线'
  return (
    <>
      <Card>
        <Row
          icon={isCloudHostId(device) ? 'cloud' : 'laptop'}
          title={
            <>
              <span className={styles.caption}>{tr('当前电脑')}</span>
              {current?.name || device || tr('选择电脑')}
            </>
          }
          note={status && status !== '离线' && tr(status)}
          value={
            <>
              {device && (!status || status === '离线') && (
                <Status on={!status}>{tr(status || '在线')}</Status>
              )}
              <span className={styles.switch}>{tr('切换')}</span>
            </>
          }
          onClick={() => choosing.open(true)}
        />
      </Card>
      <Opened over={choosing}>
        {(_, close) => (
          <Sheet title={tr('切换电脑')} close={close}>
            {hosts.length === 0 && <p className={styles.empty}>{tr('请先连接一台电脑')}</p>}
            <div className={styles.choices}>
              {hosts.map((host) => (
                <Row
                  key={host.device}
                  icon={isCloudHostId(host.device) ? 'cloud' : 'laptop'}
                  title={(host.name || host.device) + (host.status && `（${tr(host.status)}）`)}
                  selected={host.device === device}
                  disabled={host.status !== ''}
                  onClick={() => {
                    // The sheet closes on a tap in either case, but the parent isn't told when the
                    // current computer was picked again.
                    close()
                    if (host.device !== device) onChoose(host.device)
                  }}
                />
              ))}
            </div>
          </Sheet>
        )}
      </Opened>
    </>
  )
}

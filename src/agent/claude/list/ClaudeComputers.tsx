/*
 * Shows the computers whose native sessions can be opened, and hands the tapped one to the caller
 * through onOpen. The hosts prop is narrowed once to Macs with the desktop client, and that
 * shorter list feeds the header note, the count and the cards. When it is empty, HostListState
 * stands in for the cards. The hint at the end looks at the full hosts prop again and appears as
 * soon as one online computer fails the same test, also below a filled list.
 */
import { HostListNote } from '#hosts/list/HostListNote.tsx'
import { HostListState } from '#hosts/list/HostListState.tsx'
import { ComputerCard } from '#hosts/manage/ComputerCard.tsx'
import { regionLabel } from '#hosts/manage/relayRegions.ts'
import { fillPlaceholders, useLocale, useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { AttentionEntry } from '#ui/attention/AttentionEntry.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { toggleCompactHeader } from '#ui/kit/toggleCompactHeader.ts'
import styles from './ClaudeComputers.module.css'

/** Only there the desktop app reaches the coding agent's own sessions. */
const hasNativeSessions = ({ platform, client }: HostRow) => platform === 'darwin' && client === 'desktop'

/**
 * With this and an onAskCloud that does nothing, the empty state gets a finished answer without
 * clouds, so nothing is looked up from this screen.
 */
const noClouds = { hosts: [], isKnown: true }

interface Props {
  ctl: MultiNodeController
  hosts: readonly HostRow[]
  /** The computer that is open beside the list. */
  current?: string
  onOpen: (host: HostRow) => void
}

export function ClaudeComputers({ ctl, hosts, current, onOpen }: Props) {
  const tr = useTr()
  const locale = useLocale()
  // The filter makes a new array, so sorting in place leaves the caller's readonly hosts
  // untouched. Online ones come first and equals keep their given order: A offline, B online, C
  // online becomes B, C, A.
  const macs = hosts.filter(hasNativeSessions).sort((a, b) => Number(b.online) - Number(a.online))
  const regionOf = (device: string) => {
    // Without a region the empty value goes on to the card as it is, and regionLabel is not
    // called.
    const region = ctl.nodeOf(device)
    return region && regionLabel(region, locale)
  }
  return (
    <div className={styles.list} onScroll={(event) => toggleCompactHeader(event.currentTarget)}>
      <PageHeader
        large
        title={tr('原生会话')}
        note={<HostListNote ctl={ctl} hosts={macs} />}
        actions={<AttentionEntry />}
      />
      {macs.length > 0 ? (
        <Section title={tr('我的电脑')} note={fillPlaceholders(tr('{n} 台'), { n: macs.length })}>
          <Card>
            {macs.map((host) => (
              <ComputerCard
                key={host.device}
                host={host}
                current={host.device === current}
                node={regionOf(host.device)}
                onSelect={() => onOpen(host)}
              />
            ))}
          </Card>
        </Section>
      ) : (
        <HostListState ctl={ctl} isSearching={false} cloud={noClouds} onAskCloud={() => {}} />
      )}
      {hosts.some((host) => host.online && !hasNativeSessions(host)) && (
        <div className={styles.hint}>
          <Notice>
            {tr('Claude 原生会话目前仅支持运行 Pemberlo Desktop 且安装了 Claude Desktop 的 Mac。')}
          </Notice>
        </div>
      )}
    </div>
  )
}

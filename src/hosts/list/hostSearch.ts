/*
 * Finds computers by gathering the translated texts of each row and leaving the comparison with
 * the query to filterBySearchText, so whatever searchTexts lists can be searched.
 */
import type { HostRow } from '#relay/socket/frames.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { filterBySearchText } from '#shared/names/searchText.ts'
import type { Translate } from '#shared/text/translate.ts'
import { hostName, hostVersionLabel, platformLabel, storageLabel } from '../manage/computers.ts'

/** What a computer is found by: everything that its card says. */
const searchTexts = (host: HostRow, node: string | undefined, tr: Translate) => [
  hostName(host, tr),
  host.name,
  tr(platformLabel(host.platform)),
  hostVersionLabel(host, tr),
  tr(storageLabel(host) ?? ''),
  node ?? '',
  isCloudHostId(host.device) ? `${tr('云端工作空间')} · ${tr('已领取')}` : '',
]

/**
 * A row does not carry its region, so the caller looks it up through nodeOf; undefined turns into
 * an empty text. The labels are compared as translated by tr, so a query has to be in that
 * language.
 */
export function searchHosts(
  hosts: readonly HostRow[],
  query: string,
  nodeOf: (device: string) => string | undefined,
  tr: Translate,
): readonly HostRow[] {
  return filterBySearchText(hosts, query, (host) => searchTexts(host, nodeOf(host.device), tr))
}

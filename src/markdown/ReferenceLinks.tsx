/*
 * Collects the web links of a reply's text, with no upper limit on their number, and hands them to
 * the shared list together with translated labels and the copy function.
 */
import { useTr } from '#i18n/locale.ts'
import { extractLinkUrls } from '#shared/text/autolinks.ts'
import { ReferenceList } from '#ui/links/ReferenceList.tsx'
import { copyToClipboard } from '#ui/texts/copyToClipboard.ts'

/** Every web link of a reply, folded up under it. */
export function ReferenceLinks({ text }: { text: string }) {
  const tr = useTr()
  return (
    <ReferenceList
      links={extractLinkUrls(text, Number.POSITIVE_INFINITY)}
      heading={tr('参考链接：')}
      copyLabel={tr('复制链接')}
      copiedLabel={tr('已复制')}
      copy={copyToClipboard}
    />
  )
}

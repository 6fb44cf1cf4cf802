import { useRef } from 'react'
import { chatThumbnail } from '#media/cards/chatPictures.ts'
import { useLoadedPicture } from '#media/cards/useLoadedPicture.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import type { WorkbenchResult } from '../../records/result.ts'
import { GroupMarkdown } from '../../texts/GroupMarkdown.tsx'
import { redactUrls } from '../../texts/redactUrls.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { pictureOf, resultKindNames } from '../resultContent.ts'
import { DocThumbnailView } from '../thumbnails/DocThumbnailView.tsx'
import { isDocThumbnailable } from '../thumbnails/renderDocThumbnail.ts'
import { CoverArt } from './CoverArt.tsx'
import styles from './ResultPreview.module.css'
import { useNearViewport } from './useNearViewport.ts'

interface Props {
  workbench: Workbench
  result: WorkbenchResult
}

/** What a result looks like, once it is near enough to be seen. */
export function ResultPreview(props: Props) {
  const place = useRef<HTMLSpanElement>(null)
  const isNear = useNearViewport(place)
  return (
    <span ref={place} className={styles.preview} aria-hidden>
      {isNear && <Preview {...props} />}
    </span>
  )
}

function Preview({ workbench, result }: Props) {
  const tr = useWorkbenchTr()
  const picture = pictureOf(result)
  const loader = picture && chatThumbnail(workbench.signIn.ctl, picture.fileId, picture.name)
  const { broken, url } = useLoadedPicture(loader, true)
  if (url) {
    return (
      <>
        <GivenPicture src={url} alt="" onError={broken} />
        {result.kind === 'video' && (
          <span className={styles.play}>
            <Icon name="play" size={16} full />
          </span>
        )}
      </>
    )
  }
  if (result.kind === 'text') return <Excerpt text={result.text} />
  const cover = <CoverArt result={result} fallbackLabel={tr(resultKindNames[result.kind])} />
  if (!isDocThumbnailable(result)) return cover
  return (
    <DocThumbnailView key={result.attachment?.fileId} workbench={workbench} result={result} cover={cover} />
  )
}

function Excerpt({ text }: { text: string }) {
  const tr = useWorkbenchTr()
  return (
    <span className={styles.excerpt}>
      <b>{tr('文档', 'NOTE')}</b>
      <GroupMarkdown text={redactUrls(text)} summary />
    </span>
  )
}

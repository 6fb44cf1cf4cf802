import { useRef } from 'react'
import { chatThumbnail } from '#media/cards/chatPictures.ts'
import { useLoadedPicture } from '#media/cards/useLoadedPicture.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { WorkbenchResult } from '../../records/result.ts'
import { GroupMarkdown } from '../../texts/GroupMarkdown.tsx'
import { redactUrls } from '../../texts/redactUrls.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { pictureOf, resultKindIcons, resultKindNames, resultLinkHost } from '../resultContent.ts'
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
  const picture = pictureOf(result)
  const loader = picture && chatThumbnail(workbench.signIn.ctl, picture.fileId, picture.name)
  const { broken, url } = useLoadedPicture(loader, true)
  if (url) {
    return (
      <>
        <img src={url} alt="" draggable={false} onError={broken} />
        {result.kind === 'video' && (
          <span className={styles.play}>
            <Icon name="play" size={16} full />
          </span>
        )}
      </>
    )
  }
  return result.kind === 'text' ? <Excerpt text={result.text} /> : <Cover result={result} />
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

function Cover({ result }: { result: WorkbenchResult }) {
  const tr = useWorkbenchTr()
  const { attachment, kind } = result
  const host = kind === 'link' && resultLinkHost(result)
  return (
    <span className={styles.cover}>
      <Icon name={resultKindIcons[kind]} size={24} full />
      <span>{host || (attachment?.name ?? tr(resultKindNames[kind]))}</span>
    </span>
  )
}

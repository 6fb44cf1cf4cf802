/*
 * Lays out one video project: its page, the first film, some keyframes and a list of what was
 * made. A section is left out when the project has nothing for it, except the list, which is there
 * in any case. The film and the keyframes are read from the computer through useHostFile as soon
 * as they are mounted, while the page waits for a tap and is read by SourcePage itself. Film and
 * Keyframe get the same three results from that hook: an address, undefined while there is none
 * yet, and null once it has given up.
 */
import { type ReactNode, useState } from 'react'
import { readHostFileBlob } from '#files/computer/readHostFileBlob.ts'
import { htmlPreviewFrame } from '#files/preview/html/htmlPreviewFrame.ts'
import { useTr } from '#i18n/locale.ts'
import type { ComputerController } from '#relay/hosts/computerOf.ts'
import { htmlPreviewMaxBytes } from '#shared/files/filePreview.ts'
import { lastSegment } from '#shared/files/paths.ts'
import { counted } from '#shared/text/translate.ts'
import { GuestFrame } from '#ui/GuestFrame.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import type { VideoProject } from './readVideoProjects.ts'
import { useHostFile } from './useHostFile.ts'
import styles from './works.module.css'

/**
 * Each picture shown is a file read of its own. With 12 keyframes nine are drawn, while the
 * heading and the list of files still say 12.
 */
const shownKeyframes = 9

interface Place {
  ctl: ComputerController
  host: string
}

/** A finished video: its page, the film, pictures of it, and which files there are. */
export function ArtifactView({ project, ...place }: Place & { project: VideoProject }) {
  const tr = useTr()
  const { name, source, videos, keyframes, hasDesign } = project
  const [video] = videos
  // A missing part leaves undefined, an empty string or false in the list, and the filter keeps
  // the pairs only. The keyframes are a pair in any case, so they are listed even when there are
  // none.
  const files = [
    source && [tr('动画源码'), 'index.html'],
    [tr('关键帧'), counted(keyframes.length, tr('张'))],
    video && [tr('成片'), lastSegment(video)],
    hasDesign && [tr('设计规范'), 'DESIGN.md'],
  ].filter((file) => Array.isArray(file))
  return (
    <div className={styles.project}>
      {source && (
        <Block title={tr('页面')}>
          <SourcePage {...place} path={source} title={name} />
        </Block>
      )}
      {video && (
        <Block title={tr('成片')}>
          <Film {...place} path={video} />
        </Block>
      )}
      {keyframes.length > 0 && (
        <Block title={`${tr('关键帧')} · ${keyframes.length}`}>
          <div className={styles.keyframes}>
            {keyframes.slice(0, shownKeyframes).map((path) => (
              <Keyframe key={path} {...place} path={path} />
            ))}
          </div>
        </Block>
      )}
      <Block title={tr('产物')}>
        <ul className={styles.files}>
          {files.map(([what, file]) => (
            <li key={what}>
              ✓ {what} <span>{file}</span>
            </li>
          ))}
        </ul>
      </Block>
    </div>
  )
}

const Block = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className={styles.block}>
    <h3>{title}</h3>
    {children}
  </section>
)

/** The page is fetched when somebody wants to see it. */
function SourcePage({ ctl, host, path, title }: Place & { path: string; title: string }) {
  const tr = useTr()
  // Undefined until the first tap, then one of the two marks, or else the framed HTML itself.
  const [page, setPage] = useState<string | 'loading' | 'failed'>()
  const load = async () => {
    setPage('loading')
    try {
      // Whatever fails from here on, be it the reading or the decoding as text, ends in the same
      // note, which has no button for a second try.
      const file = await readHostFileBlob(ctl, host, path, { maxBytes: htmlPreviewMaxBytes })
      setPage(htmlPreviewFrame(await file.text()))
    } catch {
      setPage('failed')
    }
  }
  if (page === 'failed') return <p className={styles.note}>{tr('页面太大或读不到 —— 用电脑看。')}</p>
  if (page === undefined || page === 'loading') {
    return (
      <Button busy={page === 'loading'} onClick={() => void load()}>
        {tr(page === 'loading' ? '加载中…' : '在手机上预览页面')}
      </Button>
    )
  }
  // Once the frame reports onLeave it is taken down, and the note takes its place.
  return <GuestFrame html={page} title={title} className={styles.page} onLeave={() => setPage('failed')} />
}

function Film({ ctl, host, path }: Place & { path: string }) {
  const tr = useTr()
  const url = useHostFile(ctl, host, path, 'video/mp4')
  // Null has to be told apart before the test below, which is true for it too: a film that was
  // given up would show the spinner for ever.
  if (url === null) return <p className={styles.note}>{tr('视频太大，手机传不动 —— 用电脑看。')}</p>
  if (!url) {
    return (
      <p role="status" className={styles.note}>
        <Spinner /> {tr('加载中…')}
      </p>
    )
  }
  // biome-ignore lint/a11y/useMediaCaption: nobody has written captions for it
  return <video className={styles.film} src={url} controls playsInline />
}

/** One that can't be had leaves its place empty. */
function Keyframe({ ctl, host, path }: Place & { path: string }) {
  // Undefined and null are both falsy below, so a picture still on its way looks like one that was
  // given up.
  const url = useHostFile(ctl, host, path, 'image/png')
  return (
    <div className={styles.keyframe}>
      {url && <GivenPicture src={url} alt={lastSegment(path)} loading="lazy" />}
    </div>
  )
}

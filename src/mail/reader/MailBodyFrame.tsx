/*
 * Shows an HTML mail in a sandboxed frame and lays its links over it as anchors of the app. Body
 * prepares the page, counts the remote images still missing and puts the loaded ones in, which
 * gives the frame a new page. When that page has loaded, Letter cleans its styles, then measures
 * it; the measured fit sets the size of the sheet and places the links. A change of width measures
 * again without a new load.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { openExternal } from '#platform/openExternal.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useTheme } from '#ui/theme/themes.ts'
import { useStore } from '#ui/useStore.ts'
import { injectLoadedImages, type MailHtmlBody, prepareMailHtml } from '../html/prepareMailHtml.ts'
import { fitLetter, type LetterFit, tellHosts } from './fitLetter.ts'
import { dropStyledWords } from './LetterSight.ts'
import styles from './MailBodyFrame.module.css'
import { RemoteImages } from './RemoteImages.ts'

/** A mail as its sender has laid it out. Nothing in it runs, and nothing is fetched before the user asks. */
export const MailBodyFrame = ({ body }: { body: MailHtmlBody }) => <Body key={body.html} body={body} />

function Body({ body }: { body: MailHtmlBody }) {
  const tr = useTr()
  // A body that carries phoneImages is taken as it is, any other is prepared here. Both states are
  // made once per mount, which is enough because the key above mounts a new Body for other HTML.
  const [{ html, remoteUrls }] = useState(() => (body.phoneImages ? body : prepareMailHtml(body.html)))
  const [images] = useState(() => new RemoteImages(remoteUrls))
  const { hasFailed, isLoading, loaded } = useStore(images)
  useEffect(images.open, [images])
  // Counts addresses, so after a partial success the bar stays with the number that is left, and
  // it goes away at zero.
  const missing = remoteUrls.filter((url) => !loaded.has(url)).length
  return (
    <div className={styles.body}>
      {missing > 0 && (
        <div className={styles.barred}>
          <span role="status">
            {tr(hasFailed ? '图片加载失败' : '远程图片已拦截')} {missing}
          </span>
          <Button kind="text" size="small" disabled={isLoading} onClick={() => void images.load()}>
            {tr(isLoading ? '加载中…' : hasFailed ? '重试' : '加载远程图片')}
          </Button>
        </div>
      )}
      <Letter
        page={injectLoadedImages(html, remoteUrls, loaded)}
        isColoured={/<[^<>]*(?:color|background)/i.test(html)}
      />
    </div>
  )
}

interface LetterProps {
  page: string
  /** Its sender has chosen colours, which suit a white page. */
  isColoured: boolean
}

/**
 * The sandbox grants the frame its origin but no scripts. Without the origin contentDocument would
 * be null here, and the letter could be neither cleaned nor measured.
 */
function Letter({ page, isColoured }: LetterProps) {
  const tr = useTr()
  const [theme] = useTheme()
  const place = useRef<HTMLDivElement>(null)
  const frame = useRef<HTMLIFrameElement>(null)
  const [fit, setFit] = useState<LetterFit>()
  // A letter with colours of its own stays light in the dark theme, as dark letters chosen for
  // white paper would vanish on a dark ground.
  const isDark = theme === 'dark' && !isColoured

  const confirm = useConfirm()
  // For links whose fit names a host: the dialog shows that host, and the address is opened after
  // a yes.
  const openAfterLook = async (href: string, host: string) => {
    const isMeant = await confirm({ title: tr('打开链接'), message: host, confirmText: tr('打开') })
    if (isMeant) openExternal(href)
  }

  const measure = () => {
    const { clientWidth, clientHeight } = place.current!
    // Without a width, as when the place isn't displayed, there is nothing to fit to, and the last
    // fit stays.
    if (clientWidth > 0) setFit(fitLetter(frame.current!, { width: clientWidth, height: clientHeight }))
  }
  // Lets the observer, which is set up once, call the measure of the latest render.
  const resized = useEffectEvent(measure)
  useEffect(() => {
    let width = place.current!.clientWidth
    const sizes = new ResizeObserver(() => {
      // Height is passed over, because measuring sets the height of the sheet inside and could
      // call itself again that way. The report that comes on observing finds the same width and
      // does nothing, so the first measure is left to the load.
      if (place.current!.clientWidth === width) return
      width = place.current!.clientWidth
      resized()
    })
    sizes.observe(place.current!)
    return () => sizes.disconnect()
  }, [])

  return (
    <div ref={place} className={styles.place} data-dark={isDark || undefined}>
      {/* It keeps its size while new pictures come, and with it the place to which it was scrolled. */}
      <div className={styles.sheet} style={fit && { width: fit.width, height: fit.height }}>
        <iframe
          ref={frame}
          className={styles.frame}
          title={tr('邮件正文')}
          sandbox="allow-same-origin"
          referrerPolicy="no-referrer"
          tabIndex={-1}
          srcDoc={isDark ? page.replace('<html>', '<html style="color-scheme: dark">') : page}
          onLoad={() => {
            // Measuring comes last, since taking styles away can move the text and with it the
            // boxes of the links. All this is done on each load, as a new page brings a new
            // document.
            dropStyledWords(frame.current!.contentDocument!)
            tellHosts(frame.current!.contentDocument!)
            measure()
          }}
        />
        {fit?.links.map(({ href, host, label, ...box }) => (
          <a
            key={`${box.left} ${box.top} ${href}`}
            className={styles.link}
            style={box}
            href={href}
            title={href}
            target="_blank"
            rel="noopener noreferrer"
            onClick={(event) => {
              // Without a host the anchor opens by itself in a new tab. Otherwise the default must
              // be stopped right here: once the dialog has been awaited, the browser would already
              // have followed the link.
              if (host === undefined) return
              event.preventDefault()
              void openAfterLook(href, host)
            }}
          >
            {label}
          </a>
        ))}
      </div>
    </div>
  )
}

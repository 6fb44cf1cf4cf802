import { pageAround } from '#ui/pageAround.ts'

/** What a widget may load and run: nothing but what it brings along. */
const policy =
  "default-src 'none'; img-src data: blob:; media-src data: blob:; font-src data:; style-src 'unsafe-inline'; script-src 'unsafe-inline'; connect-src 'none'"

const baseStyle = `html, body { margin: 0; padding: 0; background: transparent; color: #ede6dd;
  font-family: -apple-system, BlinkMacSystemFont, "Segoe UI", "PingFang SC", "Microsoft YaHei", sans-serif;
  font-size: 14px; line-height: 1.5 }
::selection { background: rgba(232, 160, 74, .35) }`

/** The scroll height never gets below that of the frame, so a page that has room to spare is measured itself. */
const reporter = `(() => {
  const root = document.documentElement
  const tell = () => {
    try {
      const height = root.scrollHeight > innerHeight ? root.scrollHeight : root.getBoundingClientRect().height
      parent.postMessage({ __tovraWidgetHeight: height }, '*')
    } catch {}
  }
  try { new ResizeObserver(tell).observe(root) } catch {}
  addEventListener('load', tell)
  setTimeout(tell, 60)
  setTimeout(tell, 400)
})()`

/** Hands on how high the widget is, and nothing else that it says. */
const listener = `<script>
addEventListener('message', ({ source, data }) => {
  const height = source === frames[0] && data?.__tovraWidgetHeight
  if (typeof height === 'number') parent.postMessage({ __tovraWidgetHeight: height }, '*')
})
</script>`

/** A whole page around what a model wrote; it tells its parent how high it is. */
export const widgetDocument = (html: string) => pageAround(widgetPage(html), listener)

const widgetPage = (html: string) => `<!doctype html>
<html>
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width,initial-scale=1">
<meta http-equiv="Content-Security-Policy" content="${policy}">
<style>${baseStyle}</style>
</head>
<body>${html}<script>${reporter}</script></body>
</html>`

const blocks = /<(?:(script|style)\b|!--)/gi

/** What can be drawn of a page that is still being written: it ends before an unfinished script, style or tag. */
export function finishedMarkup(html: string): string {
  let end = 0
  for (const { 0: start, 1: name, index } of html.matchAll(blocks)) {
    if (index < end) continue
    const close = name ? new RegExp(`</${name}\\s*>`, 'gi') : /-->/g
    close.lastIndex = index + start.length
    if (!close.exec(html)) return html.slice(0, index)
    end = close.lastIndex
  }
  const open = html.lastIndexOf('<')
  return open >= end && !html.includes('>', open) ? html.slice(0, open) : html
}

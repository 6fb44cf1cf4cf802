import type { PayslipValues } from './payslip.ts'

interface Design {
  template: string
  css: string
  values: PayslipValues
}

const escapes: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

const escaped = (text: string) => text.replace(/[&<>"']/g, (sign) => escapes[sign]!)

/** The template may come from anybody: nothing in it reaches the network, which would tell the figures. */
const policy = "default-src 'none'; style-src 'unsafe-inline'; img-src data:"

const ownStyle =
  '*{box-sizing:border-box}body{margin:0;padding:10px;font-family:system-ui,"PingFang SC",sans-serif}'

/** A payslip as a page of its own. */
export function payslipPage({ css, template, values }: Design) {
  const filled = template.replace(/\{\{(name|c\d+)\}\}/g, (_, key: string) => escaped(values[key] ?? ''))
  return withoutWaysOut(`<!doctype html><html><head>
<meta http-equiv="Content-Security-Policy" content="${policy}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width,initial-scale=1">
<style>${ownStyle}${css}</style></head><body>${filled}</body></html>`)
}

/** The policy says nothing of where a link leads, nor of a name that is looked up for it beforehand. */
function withoutWaysOut(html: string) {
  const page = new DOMParser().parseFromString(html, 'text/html')
  for (const element of page.querySelectorAll('link, base, meta[http-equiv]'))
    if (element !== page.head.firstElementChild) element.remove()
  for (const element of page.querySelectorAll('*'))
    for (const name of element.getAttributeNames())
      if (/(^|:)href$/i.test(name)) element.removeAttribute(name)
  return `<!doctype html>${page.documentElement.outerHTML}`
}

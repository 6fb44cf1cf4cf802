/*
 * Serves the legal and support pages as endpoints built from one table of paths and titles, in
 * Chinese or English by the lang of the query. The page and escape helpers also serve the provider
 * pages.
 */
import { type Endpoints, open } from '../../core/endpoint.ts'
import { object, oneOf, optional } from '../../core/shape.ts'

const titles = {
  '/terms': ['用户协议', 'Terms of Service'],
  '/privacy': ['隐私政策', 'Privacy Policy'],
  '/support': ['联系客服', 'Support'],
  '/privacy/personal-info': ['个人信息收集清单', 'Personal Information Collected'],
  '/privacy/third-parties': ['第三方共享清单', 'Third Parties'],
} as const

const query = object({
  lang: oneOf('zh', 'en'),
  login_region: optional(oneOf('mainland', 'other')),
  app: oneOf('1'),
})

/**
 * Writes each sign as a numeric reference, so `"` becomes `&#34;`; a single quote passes
 * unchanged, so attributes need double quotes. The page helper inserts title and content as they
 * are, so its callers escape outside text first.
 */
export const escapeHtml = (text: string) => text.replace(/[&<"]/g, (sign) => `&#${sign.charCodeAt(0)};`)

/** A plain page of the relay's own web site. */
export const page = (title: string, content: string) =>
  new Response(
    `<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${title}</title><style>body{font:16px/1.6 system-ui;max-width:40rem;margin:2rem auto;padding:0 1rem}</style>
<h1>${title}</h1>${content}`,
    { headers: { 'content-type': 'text/html; charset=utf-8' } },
  )

export const pageEndpoints: Endpoints = Object.fromEntries(
  Object.entries(titles).map(([path, [zh, en]]) => [
    `GET ${path}`,
    open({ query }, ({ query: { lang } }) =>
      lang === 'en'
        ? page(en, '<p>The sandbox has no terms of its own.</p>')
        : page(zh, '<p>沙盒没有自己的条款。</p>'),
    ),
  ]),
)

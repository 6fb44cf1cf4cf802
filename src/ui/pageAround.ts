import { inAttribute } from '#shared/text/inAttribute.ts'

/**
 * A page of ours around a foreign one, for a `GuestFrame`. Only a page around a frame can forbid it to go elsewhere,
 * where other rules hold; a foreign page that tries is taken away. `head` is for what else ours shall do.
 */
export const pageAround = (foreign: string, head = '') => `<!doctype html>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="frame-src 'none'">
<style>
html, body, iframe { width: 100%; height: 100%; margin: 0; border: 0 }
body { overflow: hidden }
iframe { display: block }
</style>
<script>document.addEventListener('securitypolicyviolation', () => location.replace('about:blank'))</script>
${head}
<iframe sandbox="allow-scripts" title="HTML" srcdoc="${inAttribute(withoutHiddenTrees(foreign))}"></iframe>`

/** Trees that are written as markup can't be watched: an invisible letter makes them plain templates. */
const withoutHiddenTrees = (html: string) => html.replace(/(shadowroot)(mode)/gi, '$1\u2060$2')

/**
 * A new tab, opened on the tap itself: once the address is known it would be blocked as a pop-up. Until then it shows
 * the text. Where a browser gives no tab the page takes the address itself.
 */
export function openTabOnTap(text: string) {
  const tab = window.open('', '_blank')
  if (tab) {
    tab.opener = null
    tab.document.title = text
    tab.document.body.textContent = text
    tab.document.documentElement.style.cssText =
      'color-scheme: light dark; font: 16px system-ui; padding: 16px'
  }
  return {
    show: (url: string) => (tab ? tab.location.replace(url) : location.assign(url)),
    close: () => tab?.close(),
  }
}

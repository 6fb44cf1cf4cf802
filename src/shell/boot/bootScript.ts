interface BootTheme {
  storageKey: string
  fallback: string
  legacy: readonly string[]
  colors: Record<string, string>
}

/**
 * Runs inline in the page's head, before the first paint. It is copied into the page as text, so it uses
 * nothing from outside: paints the stored theme's ground and watches whether the app's script arrives.
 */
export function bootScript({ storageKey, fallback, legacy, colors }: BootTheme) {
  const root = document.documentElement
  const offerReload = () => {
    const mark = document.getElementById('boot-mark')
    // The app puts itself in its place.
    if (!mark) return
    console.error('[mobile-boot] entry-load-failed')
    const panel = document.getElementById('boot-recovery')
    if (!panel) return
    mark.remove()
    panel.hidden = false
    const button = panel.querySelector('button')
    if (button) button.onclick = () => location.reload()
  }
  window.addEventListener(
    'error',
    (event) => {
      const entry = document.querySelector('script[type="module"][src]')
      if (!entry || event.target !== entry) return
      if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', offerReload)
      else offerReload()
    },
    true,
  )
  let theme = fallback
  try {
    const stored = localStorage.getItem(storageKey) ?? ''
    if (legacy.includes(stored)) localStorage.setItem(storageKey, fallback)
    else if (Object.hasOwn(colors, stored)) theme = stored
  } catch {
    // Without storage the page starts in its own theme.
  }
  const color = colors[theme] ?? ''
  root.dataset.theme = theme
  root.style.setProperty('--boot-bg', color)
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', color)
}

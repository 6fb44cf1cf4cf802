/*
 * Shows a sheet that explains how to keep the page on the home screen, in words chosen for the
 * browser at hand. A timer brings it up, while a listener keeps the browser's own install offer
 * for the button. Either way out of the sheet stores a mark that prevents it from returning.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { keyValue } from '#platform/keyValue.ts'
import { isWebBuild } from '#platform/native.ts'
import { Button } from '#ui/kit/Button.tsx'
import { homeScreenHint, isAppleMobile, isPhone } from './homeScreen.ts'
import { PromptSheet } from './PromptSheet.tsx'

const dismissedKey = 'tovra.a2hs.v1'
const showAfterMs = 900

/**
 * The event of `beforeinstallprompt`, which TypeScript's DOM types don't include.
 */
interface InstallOffer extends Event {
  prompt(): Promise<unknown>
}

const device = () => ({
  userAgent: navigator.userAgent,
  platform: navigator.platform,
  touchPoints: navigator.maxTouchPoints,
})

/**
 * Safari on iOS tells it by `navigator.standalone`, other browsers by the display mode.
 */
const isInstalled = () =>
  matchMedia('(display-mode: standalone)').matches ||
  (navigator as { standalone?: boolean }).standalone === true

/** Invites a phone's browser, once, to keep the page on the home screen. */
export function AddToHomeScreenPrompt() {
  const tr = useTr()
  const [shown, setShown] = useState(false)
  const [offer, setOffer] = useState<InstallOffer>()

  useEffect(() => {
    if (!isWebBuild || keyValue.get(dismissedKey) === '1' || !isPhone(device()) || isInstalled()) return
    const keepOffer = (event: Event) => {
      // Holds back the browser's own invitation, so that the offer can be made from the sheet's
      // button. An offer that comes while the sheet is open still changes the hint from the menu
      // to the button.
      event.preventDefault()
      setOffer(event as InstallOffer)
    }
    window.addEventListener('beforeinstallprompt', keepOffer)
    const timer = setTimeout(() => setShown(true), showAfterMs)
    return () => {
      window.removeEventListener('beforeinstallprompt', keepOffer)
      clearTimeout(timer)
    }
  }, [])

  if (!shown) return null
  const dismiss = () => {
    keyValue.set(dismissedKey, '1')
    setShown(false)
  }
  // Counts as dismissed whether the user accepts, declines or the browser's prompt fails, so the
  // sheet closes in each case.
  const install = async () => {
    await offer?.prompt().catch(() => {})
    dismiss()
  }
  const hints = {
    'in-app-browser': tr('当前在微信/QQ 内置浏览器里无法添加。请点右上角「···」→「在浏览器打开」，再操作。'),
    safari: (
      <>
        {tr('在 Safari 里打开本页 → 点「分享」按钮')} <b>⎙</b> {tr('→ 向下找「添加到主屏幕」→「添加」。')}
      </>
    ),
    install: tr('点下面「安装到桌面」一键添加。'),
    menu: tr('点浏览器菜单「⋮」→「添加到主屏幕 / 安装应用」。'),
  }
  return (
    <PromptSheet
      title={tr('把 Pemberlo 添加到主屏')}
      description={tr(
        '添加到主屏后可全屏打开、有独立图标，用起来就和 App 一样 —— 而且网页版每次打开都是最新的，不用更新。',
      )}
      hint={hints[homeScreenHint(device(), offer !== undefined)]}
      dismiss={dismiss}
    >
      {offer && !isAppleMobile(device()) && (
        <Button kind="primary" size="tall" onClick={() => void install()}>
          {tr('安装到桌面')}
        </Button>
      )}
      <Button kind="text" size="tall" onClick={dismiss}>
        {tr('知道了')}
      </Button>
    </PromptSheet>
  )
}

/** The module, not the plug-in itself: a promise takes a plug-in's proxy for another promise. */
const module = () => import('@capacitor/status-bar')

/** Dark icons for a light background, light ones for a dark background. */
export async function setStatusBarIcons(dark: boolean) {
  const { StatusBar, Style } = await module()
  await StatusBar.setStyle({ style: dark ? Style.Light : Style.Dark })
}

export async function setStatusBarBackground(color: string) {
  await (await module()).StatusBar.setBackgroundColor({ color })
}

/** Hides the bar, unless that is no longer wanted by the time the plug-in is there. */
export async function hideNativeStatusBar(stillWanted: () => boolean) {
  const { StatusBar } = await module()
  if (stillWanted()) await StatusBar.hide()
}

export async function showNativeStatusBar() {
  await (await module()).StatusBar.show()
}

/** The shell's own plug-in, in its module: a promise takes a plug-in itself for another promise. */
interface AppModule {
  App: {
    addListener(
      event: 'appUrlOpen',
      listener: (opened: { url: string }) => void,
    ): Promise<{ remove(): Promise<void> }>
    getLaunchUrl(): Promise<{ url: string } | undefined>
  }
}

/** The address that has started the app. It is told for as long as the app runs, and new only once. */
let launchUrl: string | undefined

/** Calls back with each address that opens the app. */
export function watchAppUrlOpen(
  opened: (url: string) => void,
  load: () => Promise<AppModule> = () => import('@capacitor/app'),
) {
  let isStarting = true
  let isOver = false
  const tell = (url: string) => {
    if (isOver) return
    if (isStarting) launchUrl = url
    opened(url)
  }
  const registration = load().then(({ App }) => App.addListener('appUrlOpen', ({ url }) => tell(url)))

  async function start() {
    await registration
    const launch = await (await load()).App.getLaunchUrl()
    if (launch?.url && launch.url !== launchUrl) tell(launch.url)
  }
  void start()
    .catch(() => {})
    .finally(() => {
      isStarting = false
    })
  return () => {
    isOver = true
    void registration.then((listener) => listener.remove()).catch(() => {})
  }
}

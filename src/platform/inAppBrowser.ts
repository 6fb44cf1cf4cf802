interface Visit {
  /** An address opened the app meanwhile. */
  onLink(url: string): void
  /** The user closed the page. */
  onClosed(): void
}

/** Shows a web page over the app; the answer closes it and ends the listening. */
export async function visitPage(url: string, { onLink, onClosed }: Visit): Promise<() => void> {
  const [{ App }, { Browser }] = await Promise.all([import('@capacitor/app'), import('@capacitor/browser')])
  const registrations = [
    App.addListener('appUrlOpen', (event) => onLink(event.url)),
    Browser.addListener('browserFinished', onClosed),
  ]
  const leave = () => {
    for (const registration of registrations) {
      registration.then((listener) => listener.remove()).catch(() => {})
    }
    Browser.close().catch(() => {})
  }
  try {
    await Promise.all(registrations)
    await Browser.open({ url })
  } catch (error) {
    leave()
    throw error
  }
  return leave
}

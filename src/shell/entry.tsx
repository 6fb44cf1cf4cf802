import '#ui/theme/themes.css'
import '#ui/theme/scales.css'
import '#ui/theme/base.css'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { firstTextsReady } from '#i18n/locale.ts'
import { inTime, systemClock } from '#platform/clock.ts'
import { credentialStore } from '#platform/credentialStore.ts'
import { putBackKeyValue } from '#platform/keyValue.ts'
import { nativePlatform } from '#platform/native.ts'
import { AppRoot } from './AppRoot.tsx'
import { prepareApp } from './boot/prepareApp.ts'
import { RenderErrorBoundary } from './boot/RenderErrorBoundary.tsx'
import { speakUsersLanguage } from './boot/speakUsersLanguage.ts'
import { startAnewOnReturn } from './boot/startAnewOnReturn.ts'

if (nativePlatform) document.documentElement.classList.add(`${nativePlatform}-native`)

async function start(root: HTMLElement) {
  // Other modules have read the store as they were loaded.
  if (await putBackKeyValue()) return location.reload()
  prepareApp()
  startAnewOnReturn()
  speakUsersLanguage()
  // A browser's database may never answer, and the texts may never arrive.
  await inTime<unknown>(
    systemClock,
    4000,
    Promise.all([credentialStore.load(), firstTextsReady()]),
    undefined,
  )
  // The boundary reports what it catches, in one line.
  createRoot(root, { onCaughtError: () => {} }).render(
    <StrictMode>
      <RenderErrorBoundary>
        <AppRoot />
      </RenderErrorBoundary>
    </StrictMode>,
  )
}

const root = document.getElementById('root')
// A page that frames the app could lead the user's taps to it.
if (root && window.parent === window) void start(root)

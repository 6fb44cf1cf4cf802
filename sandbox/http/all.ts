import { accountEndpoints } from './account.ts'
import { aiConsentEndpoints } from './aiConsent.ts'
import { cloudEndpoints } from './cloud.ts'
import { colleagueEndpoints } from './colleagues.ts'
import type { Endpoints } from './endpoint.ts'
import { messagingEndpoints } from './messaging.ts'
import { modelEndpoints } from './models.ts'
import { notebookEndpoints } from './notebook.ts'
import { pageEndpoints } from './pages.ts'
import { phoneBindingEndpoints } from './phoneBinding.ts'
import { phoneSignInEndpoints } from './phoneSignIn.ts'
import { providerEndpoints } from './providers.ts'
import { signInEndpoints } from './signIn.ts'
import { versionEndpoints } from './versions.ts'

/** The relay's whole HTTP API, gathered from one table for each area. */
export const endpoints: Endpoints = {
  ...accountEndpoints,
  ...aiConsentEndpoints,
  ...cloudEndpoints,
  ...colleagueEndpoints,
  ...messagingEndpoints,
  ...modelEndpoints,
  ...notebookEndpoints,
  ...pageEndpoints,
  ...phoneBindingEndpoints,
  ...phoneSignInEndpoints,
  ...providerEndpoints,
  ...signInEndpoints,
  ...versionEndpoints,
}

import type { Subject } from '../Phone.ts'
import { app } from './app.ts'
import { background } from './background.ts'
import { callAudio } from './callAudio.ts'
import { callVideo } from './callVideo.ts'
import { camera } from './camera.ts'
import { credentials } from './credentials.ts'
import { database } from './database.ts'
import { files } from './files.ts'
import { installedApps } from './installedApps.ts'
import { location } from './location.ts'
import { mail } from './mail.ts'
import { mediaLibrary } from './mediaLibrary.ts'
import { miniAppNetwork } from './miniAppNetwork.ts'
import { notifications } from './notifications.ts'
import { payments } from './payments.ts'
import { preview } from './preview.ts'
import { saving } from './saving.ts'
import { screen } from './screen.ts'
import { sharing } from './sharing.ts'
import { speech } from './speech.ts'
import { watch } from './watch.ts'

/** Everything that the played phone can do, one table of plug-ins for each subject. */
export const subjects: readonly Subject[] = [
  app,
  background,
  callAudio,
  callVideo,
  camera,
  credentials,
  database,
  files,
  installedApps,
  location,
  mail,
  mediaLibrary,
  miniAppNetwork,
  notifications,
  payments,
  preview,
  saving,
  screen,
  sharing,
  speech,
  watch,
]

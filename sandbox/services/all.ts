import { gather } from '../core/subject.ts'
import { account } from './account/subject.ts'
import { agentTasks } from './agentTasks/subject.ts'
import { attention } from './attention/subject.ts'
import { calls } from './calls/subject.ts'
import { claude } from './claude/subject.ts'
import { cloud } from './cloud/subject.ts'
import { colleagues } from './colleagues/subject.ts'
import { conversations } from './conversations/subject.ts'
import { delegations } from './delegations/subject.ts'
import { dials } from './dials/subject.ts'
import { sharedDocuments } from './documents/subject.ts'
import { drive } from './drive/subject.ts'
import { files } from './files/subject.ts'
import { forward } from './forward/subject.ts'
import { hostedChat } from './hostedChat/subject.ts'
import { hosts } from './hosts/subject.ts'
import { interpretation } from './interpretation/subject.ts'
import { knowledge } from './knowledge/subject.ts'
import { link } from './link/subject.ts'
import { mail } from './mail/subject.ts'
import { members } from './members/subject.ts'
import { memory } from './memory/subject.ts'
import { messaging } from './messaging/subject.ts'
import { miniApps } from './miniapps/subject.ts'
import { models } from './models/subject.ts'
import { moments } from './moments/subject.ts'
import { moving } from './moving/subject.ts'
import { notebook } from './notebook/subject.ts'
import { organisations } from './organisations/subject.ts'
import { payments } from './payments/subject.ts'
import { people } from './people/subject.ts'
import { pets } from './pets/subject.ts'
import { pictures } from './pictures/subject.ts'
import { places } from './places/subject.ts'
import { programs } from './programs/subject.ts'
import { recap } from './recap/subject.ts'
import { referral } from './referral/subject.ts'
import { remoteAssistance } from './remote/assist/subject.ts'
import { browserViewer } from './remote/browser/subject.ts'
import { remoteDesktop } from './remote/desktop/subject.ts'
import { phoneControl } from './remote/phones/subject.ts'
import { preview } from './remote/preview/subject.ts'
import { reports } from './reports/subject.ts'
import { skills } from './skills/subject.ts'
import { speech } from './speech/subject.ts'
import { stickers } from './stickers/subject.ts'
import { suggestions } from './suggestions/subject.ts'
import { tables } from './tables/subject.ts'
import { takeover } from './takeover/subject.ts'
import { versions } from './versions/subject.ts'
import { workbench } from './workbench/subject.ts'

/**
 * All that the sandbox plays, subject by subject. To add one:
 * 1. Make `services/<subject>/endpoints.ts` with a table `'GET /app/…': signedIn({ query, body }, answer)`;
 *    `methods.ts` (what computers do), `frames.ts` and `orders.ts` (what tests can make happen) are tables too.
 * 2. Keep its state in `state.ts`: `export const notesOf = stateOf((account: Account) => new Map<string, Note>())`.
 * 3. Name the tables in `subject.ts`, with a `start(world)` for what is there from the beginning.
 * 4. Add the subject below. A name that another one has already brought is refused at the start.
 */
export const services = gather({
  account,
  agentTasks,
  attention,
  browserViewer,
  calls,
  claude,
  cloud,
  colleagues,
  conversations,
  delegations,
  dials,
  drive,
  files,
  forward,
  hostedChat,
  hosts,
  interpretation,
  knowledge,
  link,
  mail,
  members,
  memory,
  messaging,
  miniApps,
  models,
  moments,
  moving,
  notebook,
  organisations,
  payments,
  people,
  pets,
  phoneControl,
  pictures,
  places,
  preview,
  programs,
  recap,
  referral,
  remoteAssistance,
  remoteDesktop,
  reports,
  sharedDocuments,
  skills,
  speech,
  stickers,
  suggestions,
  tables,
  takeover,
  versions,
  workbench,
})

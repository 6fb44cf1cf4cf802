/*
 * Shows one person or bot by joining two sources: the relay's profile, held in a PersonProfile
 * store, and the user's own contact lists. A change in the lists makes the store look again, and
 * an error keeps useRetries going. The result goes either to BotProfile or to HumanProfile, with
 * loadProfile handed down for reloading.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useContacts, useOrgDirectory } from '#people/contacts/useContacts.ts'
import { normalizeAccount, sameAccount } from '#shared/account/names.ts'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../Im.ts'
import type { PageProps } from '../places/pages.ts'
import { BotProfile } from './BotProfile.tsx'
import { HumanProfile } from './HumanProfile.tsx'
import { PersonProfile } from './PersonProfile.ts'
import styles from './people.module.css'

/** The page of a person or a bot. */
export function ProfilePage({ page: { username }, wide, onBack, onClose }: PageProps<'person'>) {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const { blocked, bots, friends, incoming, outgoing, remarks } = useContacts(ctl)
  const { orgs } = useOrgDirectory(ctl)
  // The initializer runs once per mount, so the store belongs to the username the page was mounted
  // with.
  const [person] = useState(() => new PersonProfile(username, messaging.signIn))
  const { error, profile } = useStore(person)
  useRetries(error !== '', person.loadProfile)
  const remark = remarks.get(normalizeAccount(username))
  const isHere = (list: typeof friends) => list.some((one) => sameAccount(one.username, username))
  const isBlocked = blocked.has(normalizeAccount(username))
  // Position of the first list that has them: 0 friend, 1 incoming, 2 outgoing, -1 none. An
  // accepted request goes from 2 to 0, which runs the effect below again.
  const friendship = [friends, incoming, outgoing].findIndex(isHere)
  // Others' names, places and answers change what the relay shows of them, and an outage may have hidden it.
  useEffect(() => {
    person.look()
    // What is returned here becomes the cleanup of the effect, run before the next look and on
    // unmount.
    return ctl.onLinkRestored(person.look)
  }, [ctl, person, orgs, remark, friendship, isBlocked])

  // One of the user's own may be renamed meanwhile.
  const [botId, setBotId] = useState<string>()
  // The name finds the bot only until its id is known; from then on the id does, so a rename
  // doesn't lose it.
  const botInfo = bots.find(({ id, name }) => (botId ? id === botId : sameAccount(name, username)))
  // Setting state while rendering is allowed here because the check on botId lets it happen once,
  // not in a loop.
  if (botInfo && !botId) setBotId(botInfo.id)
  const isBot = botInfo !== undefined || profile?.kind === 'bot'
  return (
    <div className={styles.page}>
      <PageHeader title={tr(isBot ? '机器人' : '资料')} closes={wide} onBack={onBack} />
      <div className={styles.content}>
        {isBot ? (
          <BotProfile
            name={botInfo?.name ?? profile?.username ?? username}
            botInfo={botInfo}
            profile={profile}
            onReload={person.loadProfile}
            onClose={onClose}
          />
        ) : (
          <HumanProfile
            username={profile?.username ?? username}
            profile={profile}
            error={error}
            onReload={person.loadProfile}
            onClose={onClose}
          />
        )}
      </div>
    </div>
  )
}

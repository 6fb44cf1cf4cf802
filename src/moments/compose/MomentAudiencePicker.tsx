/*
 * Lets the user tick people, groups and organisations for a post's audience. The contacts come
 * from useAudience, are named and ranked by the search, and are then shown under two headings.
 * Each tick replaces the local audience with the result of a toggle function from the audience
 * records, and the checkboxes are worked out from that audience again. The caller hears of it only
 * through onDone.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { ListHead, PersonRow } from '#people/rows/PersonRow.tsx'
import { sortByNameMatch } from '#shared/names/matchRank.ts'
import { IconFace } from '#ui/kit/Avatar.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import { useMomentsHost } from '../MomentsHost.ts'
import {
  type AudienceContact,
  type AudienceGroup,
  audienceIsComplete,
  groupOf,
  inAudience,
  type MomentAudience,
  toggleAudienceGroup,
  toggleAudienceOrg,
  toggleAudienceUser,
} from '../records/audience.ts'
import { groupTexts, visibilityTexts } from '../records/labels.ts'
import styles from './compose.module.css'
import { useAudience } from './useAudience.ts'

interface Props {
  /**
   * Decides the title and when the finish button is enabled. Ticking works the same way for both
   * modes.
   */
  mode: 'include' | 'exclude'
  initial: MomentAudience
  onCancel: Close
  onDone: (audience: MomentAudience) => void
}

const heads = { colleague: '同事', friend: '朋友' } as const

/** Chooses people, and all of them at once, who may or may not see a post. */
export function MomentAudiencePicker({ mode, initial, onCancel, onDone }: Props) {
  const tr = useTr()
  const { ctl } = useMomentsHost()
  const { displayNameOf, distinctionOf } = useContactNameResolver(ctl)
  const { contacts, isComplete, orgs, refresh } = useAudience()
  // initial is only the starting value: a later change of the prop doesn't reach an open picker.
  // Cancelling passes nothing on, so the ticks made here are given up.
  const [audience, setAudience] = useState(initial)
  const search = useSearchBox()
  const { count: rows, end } = useGrowingCount(search.applied)
  useEffect(refresh, [])

  // The ranking gets the username besides the displayed name, so that a person renamed in the
  // contacts can still be matched by account.
  const people = contacts.map((contact) => {
    const name = displayNameOf(contact.username)
    return { contact, name, names: [name], literal: [contact.username] }
  })
  const found = sortByNameMatch(people, search.applied)
  // Colleagues go before friends, and the limit cuts the joined list. With 30 colleagues, 10
  // friends and a limit of 35, all the colleagues and the first 5 friends are shown. Within each
  // kind the order of the ranking stays.
  const ordered = [
    ...found.filter(({ contact }) => contact.kind === 'colleague'),
    ...found.filter(({ contact }) => contact.kind === 'friend'),
  ].slice(0, rows)
  // Gives one row or none, as an array that can be spread into the list. A group to which no
  // contact belongs isn't offered.
  const wholeGroup = (group: AudienceGroup) =>
    contacts.some((contact) => groupOf(contact) === group)
      ? [
          {
            key: group,
            name: tr(groupTexts[group]),
            checked: audience.groups.includes(group),
            toggle: () => setAudience(toggleAudienceGroup(group, audience, contacts)),
          },
        ]
      : []
  // Organisations get rows of their own only if there are at least two. With a single one the list
  // stays empty.
  const wholeOrgs = (orgs.length > 1 ? orgs : []).map(({ id, name }) => ({
    key: id,
    name: name + tr('全体'),
    checked: audience.orgs.includes(id),
    toggle: () => setAudience(toggleAudienceOrg(id, audience)),
  }))
  const count = audience.users.length + audience.groups.length

  /** Nobody can be taken out of a whole group of which not everybody is known. */
  const isFixed = (contact: AudienceContact) =>
    audience.groups.includes(groupOf(contact)) && !isComplete(contact)

  return (
    <Sheet
      tall
      title={tr(visibilityTexts[mode].label)}
      close={onCancel}
      closeLabel={tr('取消')}
      actions={
        <Button
          kind="primary"
          size="tall"
          disabled={!audienceIsComplete(mode, audience)}
          onClick={() => onDone(audience)}
        >
          {tr('完成') + (count > 0 ? ` (${count})` : '')}
        </Button>
      }
    >
      <SearchField {...search.inputProps} placeholder={tr('搜索')} />
      {!search.searching &&
        [...wholeGroup('colleagues'), ...wholeOrgs, ...wholeGroup('friends')].map(
          ({ checked, key, name, toggle }) => (
            <PersonRow
              key={key}
              face={<IconFace icon="users" size={40} />}
              name={name}
              control={<Checkbox round label={name} checked={checked} onChange={toggle} />}
            />
          ),
        )}
      {(['colleague', 'friend'] as const).map((kind) => {
        // Taken from the list that is already cut, so a heading appears only once a row of its
        // kind is within the limit.
        const some = ordered.filter(({ contact }) => contact.kind === kind)
        return (
          some.length > 0 && (
            <section key={kind}>
              <ListHead title={tr(heads[kind])} />
              {some.map(({ contact, name }) => (
                <PersonRow
                  key={contact.username}
                  face={<ImAvatar ctl={ctl} username={contact.username} name={name} size={40} />}
                  name={name}
                  note={distinctionOf(contact.username)}
                  control={
                    <Checkbox
                      round
                      label={name}
                      about={distinctionOf(contact.username)}
                      checked={inAudience(contact, audience)}
                      disabled={isFixed(contact)}
                      onChange={() => setAudience(toggleAudienceUser(contact, audience, contacts))}
                    />
                  }
                />
              ))}
            </section>
          )
        )
      })}
      <div ref={end} />
      {contacts.length === 0 && <p className={styles.none}>{tr('还没有好友或同事')}</p>}
    </Sheet>
  )
}

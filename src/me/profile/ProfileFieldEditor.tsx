import { useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { countCodePoints, firstCodePoints } from '#shared/text/codePoints.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { useBackHandler } from '#ui/layers/back.ts'
import { CardsPage } from '#ui/panes/CardsPage.tsx'
import { useStore } from '#ui/useStore.ts'
import { profileDraftId, profileDrafts } from './profileDrafts.ts'
import { type ProfileField, profileFields } from './profileFields.ts'
import { useMyProfile } from './useMyProfile.ts'

/** By then the page stands still, and the keyboard doesn't push it about. */
const focusAfterMs = 60

interface Props {
  ctl: MultiNodeController
  field: ProfileField
  onBack: () => void
}

/** One text of the profile. Whoever leaves with another text than before has changed it. */
export function ProfileFieldEditor({ ctl, field, onBack }: Props) {
  const tr = useTr()
  const { store, profile, failed, username, ...view } = useMyProfile(ctl)
  const isSaving = view.saving === field
  const error = failed?.field === field ? failed.reason : ''
  const id = profileDraftId(username, field)
  const saved = profile?.[field] ?? ''
  const kept = useStore(profileDrafts, ({ drafts }) => drafts.get(id))
  /** On this visit; a text of an earlier one is outdated once another device has changed what it was to replace. */
  const [hasTyped, setHasTyped] = useState(false)
  const draft = kept && (hasTyped || kept.over === saved) ? kept.text : saved
  const input = useRef<HTMLDivElement>(null)
  const isOpen = useRef(true)
  /** The text at which the user left while an earlier one was being saved. */
  const leftWith = useRef<string>(undefined)
  const isComposing = useRef(false)
  const { label, max, hint } = profileFields[field]
  const focus = () => input.current?.querySelector('input')?.focus()

  useEffect(() => {
    isOpen.current = true
    store.forgetError(field)
    const timer = setTimeout(focus, focusAfterMs)
    return () => {
      isOpen.current = false
      clearTimeout(timer)
    }
  }, [store, field])

  const type = (text: string) => {
    setHasTyped(true)
    profileDrafts.keep(id, {
      text: isComposing.current ? text : firstCodePoints(text, max),
      over: saved,
    })
    store.forgetError(field)
  }
  const save = async (text = draft, over = saved) => {
    const wanted = firstCodePoints(text, max).trim()
    if (wanted !== over.trim()) {
      const isSaved = await store.save(field, wanted)
      if (!isSaved) return
      const now = profileDrafts.get(id)
      if (now && now.text !== text) {
        profileDrafts.keep(id, { ...now, over: wanted })
        // Whoever has written on meanwhile isn't done yet, unless they have left with that.
        if (now.text === leftWith.current) void save(now.text, wanted)
        return
      }
    }
    profileDrafts.drop(id)
    if (isOpen.current) onBack()
  }
  // A text that can't be saved now, for want of a network, stays for the next time.
  const leave = () => {
    if (!isSaving && !error) return void save()
    if (isSaving) leftWith.current = draft
    onBack()
  }
  useBackHandler(() => {
    leave()
    return true
  })

  return (
    <CardsPage
      title={tr(label)}
      onBack={leave}
      action={
        <Button kind="text" disabled={isSaving} onClick={() => void save()}>
          {tr(isSaving ? '保存中…' : '完成')}
        </Button>
      }
    >
      <Section>
        <div ref={input}>
          <TextField
            label={tr(label)}
            labelHidden
            placeholder={tr(label)}
            value={draft}
            onChange={type}
            onCompositionStart={() => {
              isComposing.current = true
            }}
            onCompositionEnd={(event) => {
              isComposing.current = false
              type(event.currentTarget.value)
            }}
            onKeyDown={(event) => {
              if (event.key === 'Enter' && !isComposingKey(event.nativeEvent)) void save()
            }}
            enterKeyHint="done"
            autoComplete="off"
            hint={[tr(hint), `${countCodePoints(draft)}/${max}`].filter(Boolean).join(' · ')}
            error={error}
            after={
              draft && (
                <IconButton
                  icon="close"
                  size={14}
                  tone="faint"
                  label={tr('清空')}
                  onClick={() => {
                    type('')
                    focus()
                  }}
                />
              )
            }
          />
        </div>
      </Section>
    </CardsPage>
  )
}

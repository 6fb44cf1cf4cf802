/*
 * Shows the sheet in which a colleague is created, changed or made out of a conversation.
 * Everything typed or chosen goes into one ProfileDraft, to which the parts of the form subscribe;
 * the components hold no copies of the fields. Saving runs through the draft as well, and its
 * result decides whether the caller is told and whether the sheet closes. As soon as the draft has
 * a colleague, the form turns from making one to changing one, even while it stays open.
 */
import { useEffect, useLayoutEffect, useState } from 'react'
import { FileBrowserPage } from '#hosts/folders/FileBrowserPage.tsx'
import { ProjectFolderChip } from '#hosts/folders/projects/ProjectFolderChip.tsx'
import { NewerText } from '#hosts/NewerText.tsx'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { AgentAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import { isAvatarPicture } from '#people/faces/colleagues/avatarPicture.ts'
import { useFaceCut } from '#people/faces/cropper/useFaceChange.tsx'
import { hostDisplayName } from '#people/roster/hostPresence.ts'
import { rosterFor } from '#people/roster/Roster.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { useController } from '#relay/useController.ts'
import {
  colleagueAvatarMaxChars,
  colleagueNameMaxChars,
  colleaguePersonaMaxChars,
  colleagueTitleMaxChars,
} from '#shared/colleagues/profile.ts'
import { blobToBase64 } from '#shared/text/base64.ts'
import { countCodePoints, limitCounter } from '#shared/text/codePoints.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { countNote } from '#ui/kit/countNote.ts'
import { Field } from '#ui/kit/Field.tsx'
import { FormFields } from '#ui/kit/FormFields.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { TextArea, TextField } from '#ui/kit/TextField.tsx'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import { useLateWord } from '#ui/layers/lateWord.ts'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { SelectSheet } from '#ui/sheets/SelectSheet.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import styles from './ColleagueEditor.module.css'
import { KnowledgeChoice } from './KnowledgeChoice.tsx'
import { type EditorTarget, ProfileDraft } from './ProfileDraft.ts'
import { SkillsOfColleague } from './SkillsOfColleague.tsx'

/**
 * Passed on so that callers can name a target without importing the draft.
 */
export type { EditorTarget }

interface Props {
  ctl: MultiNodeController
  target: EditorTarget
  /** Where colleagues can live. */
  hosts: readonly HostRow[]
  /** Also called when the sheet was closed before. */
  onSaved: () => void
  /**
   * Called directly when the sheet is dismissed, which leaves the unsaved draft on the phone; the
   * cancel button discards it first.
   */
  onClose: Close
}

/** Makes an AI colleague, or changes one. */
export function ColleagueEditor({ ctl, target, hosts, onSaved, onClose }: Props) {
  const tr = useTr()
  // Made once per mount. A different target given to a mounted editor would not reach the draft,
  // so another target needs another mount.
  const [draft] = useState(() => new ProfileDraft(ctl, target, rosterFor(ctl), confirmDialog))
  const { colleague, error, host, isDrafting, isPersonaNewer, isSaving, name, persona, title } =
    useStore(draft)
  // Follows the host in the draft, so choosing another computer also changes whether its libraries
  // are asked for.
  const isThere = useController(ctl, (ctl) => ctl.reachOf(host) === 'there')
  // open returns its own cleanup: unmounting aborts the visit, which ends open questions and keeps
  // a late persona out of the draft.
  useEffect(draft.open, [draft])
  // Runs before the browser paints, so a new colleague already has a default computer in the first
  // picture. It runs again whenever the hosts change, but a host once set is kept.
  useLayoutEffect(() => draft.meetHosts(hosts), [draft, hosts])
  const order = useLateWord()
  const face = useFaceCut(async (picture) => {
    // A picture without a type is labelled as JPEG, because the data URL needs some type to be
    // shown.
    const avatar = `data:${picture.type || 'image/jpeg'};base64,${await blobToBase64(picture)}`
    // The limit applies to the whole data URL, not to the bytes of the file. Base64 turns 3 bytes
    // into 4 characters, so a JPEG of 30,000 bytes takes 40,000 characters plus 23 for the prefix.
    // A picture that is too long leaves the former avatar in place and only sets the error.
    if (avatar.length > colleagueAvatarMaxChars) draft.fail(tr('头像图片太大，请换一张'))
    else draft.edit({ avatar })
    // Given back for a refused picture too; the refusal shows as the draft's error instead.
    return true
  })
  // False for a promoted conversation, whose computer is already settled, and false once a try has
  // made the colleague. From then on the choice of a home gives way to the running environment.
  const isNew = target.kind === 'create' && !colleague
  // Blocks only creation. An existing colleague can be saved while their computer looks offline,
  // and the request itself then decides.
  const isOffline = isNew && !hosts.some(({ device, online }) => online && device === host)
  // Three outcomes: 'all' tells the caller and closes, 'some' tells the caller but keeps the sheet
  // open with the error, and undefined only shows what went wrong, if anything did.
  const save = async () => {
    // Taken before the wait, so that the message carries the name as it was when saving began.
    const tell = order(name)
    const stored = await draft.save()
    if (stored) onSaved()
    // Read from the draft after the wait, since the error of this render is the one from before
    // saving.
    const { error } = draft.snapshot()
    if (error) tell(error)
    if (stored === 'all') onClose()
  }
  // Giving up drops the kept draft before closing, so the next opening starts without these
  // changes.
  const cancel = () => {
    draft.giveUp()
    onClose()
  }
  // Once there is a colleague the button says save, even if the sheet was opened to create one; a
  // retry after a half-stored save therefore updates.
  const saveLabel = colleague ? '保存' : isNew ? '创建同事' : '添加为 AI 同事'
  return (
    <Sheet
      title={tr(colleague ? '编辑 AI 同事' : '添加为 AI 同事')}
      close={onClose}
      tall
      actions={
        <>
          <Button size="tall" disabled={isSaving} onClick={cancel}>
            {tr('取消')}
          </Button>
          <Button
            size="tall"
            kind="primary"
            busy={isSaving}
            disabled={face.isCutting || isDrafting || isOffline}
            onClick={() => void save()}
          >
            {tr(isSaving ? '保存中…' : saveLabel)}
          </Button>
        </>
      }
    >
      <FormFields waits={isSaving}>
        <Face draft={draft} isBusy={isSaving || face.isCutting} onPick={face.pick} />
        <Section title={tr('基本资料')}>
          <Counted
            label={tr('名字')}
            placeholder={tr('例如：阿磊')}
            max={colleagueNameMaxChars}
            over="名字最多 {max} 个字，现在多了 {over}"
            value={name}
            onChange={(name) => draft.edit({ name })}
          />
          <Counted
            label={tr('岗位')}
            placeholder={tr('例如：前端工程师')}
            max={colleagueTitleMaxChars}
            over="岗位最多 {max} 个字，现在多了 {over}"
            value={title}
            onChange={(title) => draft.edit({ title })}
          />
          <div className={styles.persona}>
            <span aria-hidden="true">{`${tr('人设')} · ${tr('可选')}`}</span>
            <Button
              size="small"
              kind="text"
              icon="sparkles"
              disabled={isDrafting}
              onClick={() => void draft.draftPersona()}
            >
              {tr(isDrafting ? '正在生成…' : '提示词一键生成')}
            </Button>
          </div>
          {isPersonaNewer && <NewerText text={colleague?.persona ?? ''} />}
          <TextArea
            label={tr('人设')}
            labelHidden
            rows={6}
            placeholder={tr('他是个什么样的人？怎么说话、怎么做决定。留空也可以。')}
            value={persona}
            {...countNote(limitCounter(persona, colleaguePersonaMaxChars))}
            onChange={(persona) => draft.edit({ persona })}
          />
        </Section>
        {isNew && <Home ctl={ctl} draft={draft} hosts={hosts} />}
        {colleague && (
          <Section title={tr('运行环境')}>
            <p className={styles.place}>
              <Icon name="laptop" size={18} full />
              {hostDisplayName(hosts, host, tr)}
            </p>
            <ProjectFolderChip
              ctl={ctl}
              host={colleague.hostId}
              sessionId={colleague.sessionId}
              busy={isSaving}
              variant="summary"
            />
          </Section>
        )}
        <KnowledgeChoice ctl={ctl} draft={draft} isThere={isThere} />
        {colleague && (
          <SkillsOfColleague ctl={ctl} host={host} colleagueId={colleague.id} isThere={isThere} />
        )}
      </FormFields>
      {error && (
        <div className={styles.error}>
          <Notice tone="danger">{error}</Notice>
        </div>
      )}
      {face.cropper}
    </Sheet>
  )
}

/**
 * The avatar is one string in the draft, holding either a picture or typed characters such as an
 * emoji. Both ways of setting it replace each other, and an empty string removes it.
 */
function Face({ draft, isBusy, onPick }: { draft: ProfileDraft; isBusy: boolean; onPick: () => void }) {
  const tr = useTr()
  // Subscribes by itself, so name and title in the preview follow the typing.
  const { avatar, name, title } = useStore(draft)
  return (
    <>
      <div className={styles.who}>
        <button
          type="button"
          className={styles.face}
          aria-label={tr('更换头像')}
          disabled={isBusy}
          onClick={onPick}
        >
          <AgentAvatar name={name.trim() || '?'} avatar={avatar || undefined} size={56} />
          <span className={styles.camera}>
            <Icon name="camera" size={13} full />
          </span>
        </button>
        <div className={styles.words}>
          <b>{name.trim() || tr('未命名同事')}</b>
          <span>{title.trim() || tr('还没填岗位')}</span>
          <span className={styles.links}>
            <Button size="small" kind="text" disabled={isBusy} onClick={onPick}>
              {tr('更换头像')}
            </Button>
            {avatar && (
              <Button size="small" kind="text" disabled={isBusy} onClick={() => draft.edit({ avatar: '' })}>
                {tr('移除头像')}
              </Button>
            )}
          </span>
        </div>
      </div>
      <TextField
        label={`${tr('头像')} · ${tr('可选')}`}
        placeholder={tr('一个 emoji，例如 🐯')}
        readOnly={isBusy}
        value={isAvatarPicture(avatar) ? '' : avatar}
        onChange={(typed) => draft.edit({ avatar: typed })}
      />
    </>
  )
}

interface CountedProps {
  label: string
  placeholder: string
  max: number
  /**
   * A text with the places {max} and {over}; it is translated first and filled afterwards.
   */
  over: string
  value: string
  onChange: (value: string) => void
}

/**
 * Lets somebody type past the limit and says by how much, instead of cutting the text off. The
 * input's maxLength counts UTF-16 units, of which a code point takes up to two, hence twice the
 * max. With a max of 20, 22 letters show 22/20 and an excess of 2, while 20 emoji of two units
 * each still fit.
 */
function Counted({ label, placeholder, max, over, value, onChange }: CountedProps) {
  const tr = useTr()
  // Spaces at either end don't count, so a field with nothing but spaces shows 0.
  const used = countCodePoints(value.trim())
  const hint = `${used}/${max}`
  return (
    <TextField
      label={`${label} · ${tr('必填')}`}
      placeholder={placeholder}
      maxLength={2 * max}
      after={<span className={styles.count}>{hint}</span>}
      error={used > max ? fillPlaceholders(tr(over), { max, over: used - max }) : undefined}
      value={value}
      onChange={onChange}
    />
  )
}

/** Where a new colleague lives and works. */
function Home({
  ctl,
  draft,
  hosts,
}: {
  ctl: MultiNodeController
  draft: ProfileDraft
  /**
   * Offline ones belong in here too; they are shown but can't be chosen.
   */
  hosts: readonly HostRow[]
}) {
  const tr = useTr()
  // Both live in the draft, because choosing another computer must also clear the folder, which
  // means nothing there.
  const { cwd, host } = useStore(draft)
  const browsing = useOver()
  // Offline computers stay in the list, marked and disabled, so that a chosen one that goes
  // offline keeps its label. A computer without a name appears under its device id.
  const options = hosts.map(({ device, name, online }) => ({
    value: device,
    label: `${name || device}${online ? '' : ` (${tr('离线')})`}`,
    disabled: !online,
  }))
  return (
    <Section title={tr('运行环境')}>
      <Field label={tr('在哪台电脑上')}>
        <SelectSheet value={host} options={options} title={tr('在哪台电脑上')} onChange={draft.chooseHost} />
      </Field>
      <TextField
        label={tr('工作目录(同事干活的地方,留空 = 电脑的用户主目录)')}
        placeholder={tr('例如 /Users/you/projects/xxx')}
        autoCapitalize="off"
        autoCorrect="off"
        spellCheck={false}
        value={cwd}
        onChange={(cwd) => draft.edit({ cwd })}
        after={
          <Button size="small" onClick={() => browsing.open(true)}>
            {tr('选择目录')}
          </Button>
        }
      />
      <Opened over={browsing}>
        {(_, close) => (
          <FileBrowserPage
            ctl={ctl}
            computerId={host}
            defaultCwd={cwd.trim()}
            pickLabel={tr('选择此目录')}
            onCancel={close}
            onStart={(path) => {
              // Only fills the field; nothing is created until the form is saved. The path can
              // still be changed by hand.
              draft.edit({ cwd: path })
              close()
            }}
          />
        )}
      </Opened>
    </Section>
  )
}

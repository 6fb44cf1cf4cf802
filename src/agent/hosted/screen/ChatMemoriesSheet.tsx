/*
 * Lists what is remembered about the user, with the count against its limit, and lets single
 * entries be deleted. The store behind it is found through the controller and holds the entries,
 * the loading state, the error and the id of the armed entry. Deleting goes through the store:
 * both buttons of a row call tapDelete with the same id, and the row only draws the state that
 * results.
 */
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Listed } from '#ui/kit/Listed.tsx'
import { Row } from '#ui/kit/Row.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { tellNews } from '#ui/tellNews.ts'
import { useNow } from '#ui/useNow.ts'
import { useStore } from '#ui/useStore.ts'
import { chatMemoriesFor, topChatMemoryLimit } from '../ChatMemories.ts'
import { memoryAgeLabel } from './memoryAgeLabel.ts'

interface Props {
  ctl: MultiNodeController
  close: Close
}

/** What the model has learned of the user in all chats. */
export function ChatMemoriesSheet({ ctl, close }: Props) {
  const tr = useTr()
  const store = useController(ctl, chatMemoriesFor)
  // armed is a single id, so at most one entry shows the button that confirms, and arming another
  // puts the first back to its trash icon.
  const { memories, isLoading, error, armed } = useStore(store)
  // The step is 60,000 ms, one minute, for the ages in the notes.
  const now = useNow(60_000)
  // As long as memories is undefined the list gets no rows and isLoaded false, which keeps "not
  // known yet" apart from "none". The count is left out then, too, but an empty list does show it,
  // starting with 0.
  return (
    <Sheet
      title={tr('我的记忆')}
      note={memories && `${memories.length} / ${topChatMemoryLimit} ${tr('条')}`}
      close={close}
    >
      <Listed
        list={{ rows: memories ?? [], isLoaded: memories !== undefined, isLoading, error: error ?? '' }}
        scene="profile"
        empty={tr('还没有记忆。聊天中提到你的偏好、身份等值得长期记住的事时,我会自动记下来。')}
        onRetry={() => void store.load()}
      >
        {memories?.map(({ id, content, createdAt }) => (
          <Row
            key={id}
            title={content}
            note={memoryAgeLabel(createdAt, now, tr)}
            action={
              id === armed ? (
                <Button
                  ref={tellNews}
                  size="small"
                  kind="danger"
                  aria-description={content}
                  onClick={() => void store.tapDelete(id)}
                >
                  {tr('确认删除?')}
                </Button>
              ) : (
                <IconButton
                  icon="trash"
                  size={18}
                  tone="faint"
                  label={tr('删除记忆')}
                  aria-description={content}
                  onClick={() => void store.tapDelete(id)}
                />
              )
            }
          />
        ))}
      </Listed>
    </Sheet>
  )
}

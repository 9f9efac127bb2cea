/*
 * Lists the commands that fit the query and lets keys or pointer choose one, while the text keeps
 * the cursor. `Popup` hands each key to `handleKey` before the editor sees it, and the answer
 * decides whether the editor gets it at all. The choice is stored with the query it was made for,
 * so it lapses as soon as the query changes.
 */
import { useEffect, useRef, useState } from 'react'
import { Popup } from './Popup'
import styles from './SlashCommandMenu.module.css'
import type { Place } from './slash-command'
import { findMeantItem, findSlashItems, type SlashItem } from './slash-items'

interface SlashCommandMenuProps {
  readonly query: string
  /** the line begins with the command */
  readonly isAlone: boolean
  readonly position: Place
  onSelect(item: SlashItem): void
  onClose(): void
}

/** The commands that match what is typed behind the "/". */
export function SlashCommandMenu({ query, isAlone, position, onSelect, onClose }: SlashCommandMenuProps) {
  const items = findSlashItems(query)
  const meant = findMeantItem(items, query, isAlone)
  const [chosen, setChosen] = useState({ query, index: meant, byKeys: false })
  // Another query begins anew.
  const { index, byKeys } = chosen.query === query ? chosen : { index: meant, byKeys: false }
  // Adding the length keeps the remainder from going negative. With 5 items, up from the first
  // gives (-1 + 5) % 5 = 4, the last, and down from the last gives 0. Where nothing is meant the
  // index is -1, and down leads to 0.
  const step = (next: number) =>
    setChosen({ query, index: (next + items.length) % items.length, byKeys: true })

  const handleKey = ({ key }: KeyboardEvent) => {
    // An empty list leaves every key to the text, and `step` never divides by zero.
    if (items.length === 0) return false
    if (key === 'ArrowDown') step(index + 1)
    else if (key === 'ArrowUp') step(Math.max(index, 0) - 1)
    // Else it ends the line, and what was typed stays.
    else if (key === 'Enter' && (byKeys || meant >= 0)) onSelect(items[index])
    else return false
    return true
  }
  return (
    <Popup label="插入" place={position} onClose={onClose} onKey={handleKey}>
      {items.length === 0 && <p className={styles.nothing}>未找到匹配的命令</p>}
      <div className={styles.items} role="listbox" aria-label="命令">
        {items.map((item, position) => (
          <Entry
            key={item.id}
            item={item}
            isChosen={position === index}
            onPoint={() => setChosen({ query, index: position, byKeys })}
            onSelect={() => onSelect(item)}
          />
        ))}
      </div>
    </Popup>
  )
}

interface EntryProps {
  readonly item: SlashItem
  readonly isChosen: boolean
  onPoint(): void
  onSelect(): void
}

function Entry({ item, isChosen, onPoint, onSelect }: EntryProps) {
  const entry = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (isChosen) entry.current?.scrollIntoView({ block: 'nearest' })
  }, [isChosen])
  return (
    <button
      ref={entry}
      type="button"
      role="option"
      aria-selected={isChosen}
      tabIndex={-1}
      // Only a pointer that moves chooses: the list may have come up under a resting one.
      onPointerMove={isChosen ? undefined : onPoint}
      onClick={onSelect}
    >
      <span aria-hidden>{item.icon}</span>
      <b>{item.label}</b>
      <small>{item.description}</small>
    </button>
  )
}

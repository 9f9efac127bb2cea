/*
 * Offers a grid of buttons in a pop-up and tells the caller which size was clicked. The button
 * under the pointer sets the size in the state, from which the caption and the marked rectangle
 * are drawn; leaving the grid sets it back to nothing. A click reports the button's own numbers
 * and not the state, so it also works from the keyboard, where no pointer has entered.
 */
import { useState } from 'react'
import { Popup } from '../Popup'
import type { Place } from '../slash-command'
import styles from './TableSizePicker.module.css'

const SIDE = 8
const NUMBERS = Array.from({ length: SIDE }, (_, index) => index + 1)

interface TableSizePickerProps {
  readonly place: Place
  onPick(rows: number, columns: number): void
  onClose(): void
}

/** A new table as large as the rectangle under the pointer. */
export function TableSizePicker({ place, onPick, onClose }: TableSizePickerProps) {
  // 0 × 0 stands for no choice: numbers begin at 1, so no button lies inside it. 2 × 3 marks six
  // buttons, those of rows 1 and 2 in columns 1 to 3.
  const [size, setSize] = useState({ rows: 0, columns: 0 })
  return (
    <Popup label="表格大小" place={place} onClose={onClose}>
      <div className={styles.picker}>
        <p>{size.rows > 0 ? `${size.rows} × ${size.columns}` : '选择表格大小'}</p>
        <div className={styles.grid} onPointerLeave={() => setSize({ rows: 0, columns: 0 })}>
          {NUMBERS.flatMap((rows) =>
            NUMBERS.map((columns) => (
              <button
                key={`${rows} ${columns}`}
                type="button"
                aria-label={`${rows} × ${columns}`}
                data-inside={(rows <= size.rows && columns <= size.columns) || undefined}
                onPointerEnter={() => setSize({ rows, columns })}
                onClick={() => onPick(rows, columns)}
              />
            )),
          )}
        </div>
      </div>
    </Popup>
  )
}

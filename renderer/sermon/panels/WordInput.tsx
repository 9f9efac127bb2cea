import { type ComponentProps, useState } from 'react'

interface WordInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  readonly value: string
  onChange(value: string): void
}

/** A field whose words are seen elsewhere: the letters of an input method stay in it until they are a word. */
export function WordInput({ value, onChange, ...input }: WordInputProps) {
  const [unfinished, setUnfinished] = useState<string>()
  const take = (text: string) => {
    setUnfinished(undefined)
    if (text !== value) onChange(text)
  }
  return (
    <input
      {...input}
      value={unfinished ?? value}
      onChange={({ target, nativeEvent }) =>
        (nativeEvent as InputEvent).isComposing ? setUnfinished(target.value) : take(target.value)
      }
      onCompositionEnd={({ currentTarget }) => take(currentTarget.value)}
    />
  )
}

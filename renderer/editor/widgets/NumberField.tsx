import { InputNumber, type InputNumberProps } from 'antd'
import { useState } from 'react'

interface NumberFieldProps extends Omit<InputNumberProps<number>, 'onChange' | 'parser'> {
  /** absent: the field is empty */
  readonly value: number | undefined
  /** what an emptied field stores; without it an emptied field, or a 0, changes nothing */
  readonly emptyValue?: number
  readonly isWhole?: boolean
  onChange(value: number): void
}

/** A number that is stored while it is typed. The field may stand empty on the way to another number. */
export function NumberField({ value, emptyValue, isWhole, onChange, ...field }: NumberFieldProps) {
  const [isEmptied, setEmptied] = useState(false)

  const change = (typed: number | null) => {
    setEmptied(typed === null)
    const next = typed ?? emptyValue
    if (next !== undefined) onChange(next)
  }
  const parse = (text = '') => {
    const number = text.replace(/[^\d.-]/g, '').replace(isWhole ? /\..*/ : '', '')
    const isNothing = emptyValue === undefined && Number(number) === 0
    return (isNothing ? '' : number) as unknown as number
  }
  return (
    <InputNumber<number>
      size="small"
      {...field}
      value={isEmptied ? null : (value ?? null)}
      parser={parse}
      onChange={change}
      onBlur={() => setEmptied(false)}
    />
  )
}

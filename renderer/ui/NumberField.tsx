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

/**
 * A number that is stored while it is typed. The field may stand empty on the way to another number. A value from
 * elsewhere may lie outside the range that can be typed: it is shown as it is, and visiting the field leaves it alone.
 */
export function NumberField({ value, emptyValue, isWhole, onChange, min, max, ...field }: NumberFieldProps) {
  const [isEmptied, setEmptied] = useState(false)

  const change = (typed: number | null) => {
    setEmptied(typed === null)
    const next = typed ?? emptyValue
    if (next !== undefined) onChange(next)
  }
  const parse = (text = '') => {
    // A Chinese keyboard may write wide digits, and its own full stop for the point.
    const plain = text.normalize('NFKC').replaceAll('。', '.')
    const number = plain.replace(/[^\d.-]/g, '').replace(isWhole ? /\..*/ : '', '')
    const isNothing = emptyValue === undefined && Number(number) === 0
    return (isNothing ? '' : number) as unknown as number
  }
  return (
    <InputNumber<number>
      size="small"
      {...field}
      min={widen(min, value, Math.min)}
      max={widen(max, value, Math.max)}
      value={isEmptied ? null : (value ?? null)}
      parser={parse}
      onChange={change}
      onBlur={() => setEmptied(false)}
    />
  )
}

/** The limit, or the value when that lies beyond it. */
function widen(limit: NumberFieldProps['min'], value: number | undefined, choose: typeof Math.min) {
  return limit === undefined || value === undefined ? limit : choose(Number(limit), value)
}

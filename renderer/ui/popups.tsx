import {
  DatePicker as KitDatePicker,
  Popconfirm as KitPopconfirm,
  Select as KitSelect,
  type PopconfirmProps,
  type SelectProps,
  TimePicker,
  type TimeRangePickerProps,
} from 'antd'
import type { ComponentProps } from 'react'
import { usePopup } from './use-popup'

// The kit's popups, for rows and forms that have many: Escape closes the open one, not the dialog around it, and above
// all not the projection.

export function Select<Value>(props: SelectProps<Value>) {
  return <KitSelect<Value> {...usePopup()} {...props} />
}

export function Popconfirm(props: PopconfirmProps) {
  return <KitPopconfirm {...usePopup()} {...props} />
}

export function DatePicker(props: ComponentProps<typeof KitDatePicker>) {
  return <KitDatePicker {...usePopup()} {...props} />
}

export function TimeRangePicker(props: TimeRangePickerProps) {
  return <TimePicker.RangePicker {...usePopup()} {...props} />
}

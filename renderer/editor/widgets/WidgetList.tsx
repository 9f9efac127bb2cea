/*
 * Draws a titled list of widgets as cards that fold open, with a menu to add one and a delete
 * button on each that asks first. Widgets and their runtime states come in as props, and changes
 * go out through callbacks; WidgetList binds each card's callbacks to the id of its widget, so a
 * card doesn't pass an id itself. A new widget starts as a type picked in AddMenu, is filled in by
 * createDefaultWidget and leaves through onAdd. What is kept here is merely view state: which
 * cards are unfolded and which popups are open.
 */
import { DeleteOutlined, PlusOutlined, RightOutlined } from '@ant-design/icons'
import { Button, Dropdown, Popconfirm } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { Widget, WidgetRuntimeState, WidgetStates, WidgetType } from '../../../bridge/records/widgets'
import { WIDGET_TYPE_ICONS, WIDGET_TYPE_KEYS } from '../../program/widget-tables'
import { createDefaultWidget, type NewWidget, type WidgetChanges } from '../../program/widgets'
import { EmptyNotice } from '../../ui/EmptyNotice'
import { IconButton } from '../../ui/IconButton'
import { usePopup } from '../../ui/use-popup'
import { WidgetCommonConfig } from './WidgetCommonConfig'
import { WidgetConfigContent } from './WidgetConfigContent'
import styles from './widgets.module.css'

interface WidgetListProps {
  readonly title: string
  readonly widgets: readonly Widget[]
  /**
   * Looked up by widget id. A widget may have no entry, and its card then gets undefined.
   */
  readonly states: WidgetStates
  onAdd(widget: NewWidget): void
  onUpdate(id: string, changes: WidgetChanges): void
  onRemove(id: string): void
  onStateChange(id: string, state: WidgetRuntimeState): void
}

/** The widgets of one place, each folded up to its name. */
export function WidgetList({ title, widgets, states, onAdd, ...actions }: WidgetListProps) {
  const { t } = useTranslation('editor')
  return (
    <section className={styles.list} aria-label={title}>
      <header className={styles.heading}>
        <h3 title={title}>{title}</h3>
        <AddMenu onAdd={onAdd} />
      </header>
      {widgets.length === 0 && <EmptyNotice text={t('widget.noWidgets')} />}
      {widgets.map((widget) => (
        <WidgetCard
          key={widget.id}
          widget={widget}
          state={Object.hasOwn(states, widget.id) ? states[widget.id] : undefined}
          onUpdate={(changes) => actions.onUpdate(widget.id, changes)}
          onRemove={() => actions.onRemove(widget.id)}
          onStateChange={(state) => actions.onStateChange(widget.id, state)}
        />
      ))}
    </section>
  )
}

/**
 * Builds the new widget before handing it up, so onAdd receives a complete default one and not
 * just a type.
 */
function AddMenu({ onAdd }: Pick<WidgetListProps, 'onAdd'>) {
  const { t } = useTranslation('editor')
  const menu = usePopup()
  const add = (type: WidgetType) => {
    const widget = createDefaultWidget(type)
    // createDefaultWidget may return nothing for a type, and then nothing is added.
    if (widget) onAdd(widget)
  }
  // The order of the keys in the icon table is the order of the menu. Object.keys returns plain
  // strings to TypeScript, hence the cast.
  const types = Object.keys(WIDGET_TYPE_ICONS) as WidgetType[]
  return (
    <Dropdown
      {...menu}
      autoFocus
      trigger={['click']}
      placement="bottomRight"
      menu={{
        items: types.map((type) => ({
          key: type,
          icon: WIDGET_TYPE_ICONS[type],
          label: t(`widget.${WIDGET_TYPE_KEYS[type]}`),
          onClick: () => add(type),
        })),
      }}
    >
      <Button type="text" size="small" icon={<PlusOutlined aria-hidden />} aria-expanded={menu.open}>
        {t('widget.add')}
      </Button>
    </Dropdown>
  )
}

interface WidgetCardProps {
  readonly widget: Widget
  readonly state?: WidgetRuntimeState
  onUpdate(changes: WidgetChanges): void
  onRemove(): void
  onStateChange(state: WidgetRuntimeState): void
}

/**
 * Both settings components report through the same onUpdate, while the runtime state goes to
 * WidgetConfigContent alone.
 */
function WidgetCard({ widget, state, onUpdate, onRemove, onStateChange }: WidgetCardProps) {
  const { t } = useTranslation('editor')
  // Cards start folded, and the settings are mounted only while open, so anything they hold
  // locally is lost on folding. The card is keyed by widget id and therefore stays open when its
  // widget is updated.
  const [isOpen, setOpen] = useState(false)
  // A stored type may be missing from the table; the card then shows the raw type instead of
  // looking up a translation for "widget.undefined". Object.hasOwn also keeps inherited names such
  // as "toString" from counting as known.
  const isKnown = Object.hasOwn(WIDGET_TYPE_KEYS, widget.type)
  return (
    <article className={styles.card}>
      <header className={styles.cardHeader}>
        <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          <RightOutlined aria-hidden className={styles.arrow} />
          <span aria-hidden>{WIDGET_TYPE_ICONS[widget.type]}</span>
          {isKnown ? t(`widget.${WIDGET_TYPE_KEYS[widget.type]}`) : widget.type}
        </button>
        <DeleteButton onConfirm={onRemove} />
      </header>
      {isOpen && (
        <div className={styles.settings}>
          <WidgetConfigContent
            widget={widget}
            state={state}
            onChange={onUpdate}
            onStateChange={onStateChange}
          />
          <WidgetCommonConfig widget={widget} onChange={onUpdate} />
        </div>
      )}
    </article>
  )
}

/**
 * onConfirm runs from the question, not from the first click. The focus starts on cancel, so a
 * hasty Enter deletes nothing.
 */
function DeleteButton({ onConfirm }: { onConfirm(): void }) {
  const { t } = useTranslation('editor')
  const question = usePopup()
  return (
    <Popconfirm
      {...question}
      placement="topRight"
      title={t('widget.deleteConfirm')}
      okText={t('widget.delete')}
      okButtonProps={{ danger: true }}
      cancelText={t('widget.cancel')}
      cancelButtonProps={{ autoFocus: true }}
      destroyOnHidden
      onConfirm={onConfirm}
    >
      {/* The popover needs an element of its own: the tooltip would answer to the same pointer. */}
      <span>
        <IconButton
          danger
          size="medium"
          label={t('widget.delete')}
          icon={<DeleteOutlined aria-hidden />}
          aria-expanded={question.open}
        />
      </span>
    </Popconfirm>
  )
}

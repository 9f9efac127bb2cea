import { Button } from 'antd'
import { useTranslation } from 'react-i18next'
import { loadCharacters, toSimplified, toTraditional } from '../../texts/traditional'
import { useNewest } from '../../ui/use-newest'

interface ScriptButtonsProps<Fields> {
  readonly fields: Fields
  onChange(fields: Fields): void
}

/** Turns every text of a form into Simplified or Traditional characters. */
export function ScriptButtons<Fields extends Readonly<Record<string, string>>>({
  fields,
  onChange,
}: ScriptButtonsProps<Fields>) {
  const { t } = useTranslation('common')
  const isBlank = Object.values(fields).every((text) => !text.trim())
  const newest = useNewest(fields)
  const convert = async (toScript: (text: string) => string) => {
    // The first time this takes a moment, in which the typing goes on.
    await loadCharacters()
    const converted = Object.entries(newest.current).map(([name, text]) => [name, toScript(text)])
    onChange(Object.fromEntries(converted) as Fields)
  }
  return (
    <>
      <Button size="small" disabled={isBlank} onClick={() => convert(toSimplified)}>
        {t('toSimplified')}
      </Button>
      <Button size="small" disabled={isBlank} onClick={() => convert(toTraditional)}>
        {t('toTraditional')}
      </Button>
    </>
  )
}

import { Button } from 'antd'
import { useTranslation } from 'react-i18next'
import { loadCharacters, toSimplified, toTraditional } from '../../texts/traditional'
import { typeInto } from '../../ui/input/type-into'
import { useNewest } from '../../ui/use-newest'

interface ScriptButtonsProps {
  /** by the names of their fields in the form that the buttons stand in */
  readonly texts: Readonly<Record<string, string>>
}

/** Turns every text of a form into Simplified or Traditional characters. */
export function ScriptButtons({ texts }: ScriptButtonsProps) {
  const { t } = useTranslation('common')
  const isBlank = Object.values(texts).every((text) => !text.trim())
  const newest = useNewest(texts)
  const convert = async (form: HTMLFormElement | null, toScript: (text: string) => string) => {
    // The first time this takes a moment, in which the typing goes on.
    await loadCharacters()
    const converted = Object.entries(newest.current).map(([name, text]) => [name, toScript(text)])
    typeInto(form, Object.fromEntries(converted))
  }
  return (
    <>
      <Button
        size="small"
        disabled={isBlank}
        onClick={({ currentTarget }) => convert(currentTarget.closest('form'), toSimplified)}
      >
        {t('toSimplified')}
      </Button>
      <Button
        size="small"
        disabled={isBlank}
        onClick={({ currentTarget }) => convert(currentTarget.closest('form'), toTraditional)}
      >
        {t('toTraditional')}
      </Button>
    </>
  )
}

import type { SpaceInfo } from '../../bridge/records'
import i18n from '../texts'

/** What the platform calls everybody's own space. */
const OWN_SPACE = '我的空间'

/** A space as people read it: their own one has its name in each language. */
export const nameOfSpace = ({ type, name, teamName }: SpaceInfo) =>
  type === 'personal' && name === OWN_SPACE
    ? i18n.t('common:mySpace')
    : name || teamName || i18n.t('common:spaces.unnamedTeam')

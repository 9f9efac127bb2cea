import type { SpaceInfo } from '../../../bridge/records'

/** A space in a list of all of them. */
export const spaceLabel = ({ type, name }: SpaceInfo) => `${type === 'team' ? '👥' : '👤'} ${name}`

import type { SpaceInfo } from '../../../bridge/records'
import { nameOfSpace } from '../../cloud/space-name'

/** A space in a list of all of them. */
export const spaceLabel = (space: SpaceInfo) => `${space.type === 'team' ? '👥' : '👤'} ${nameOfSpace(space)}`

export { default as appIcon } from './icon-16.png?no-inline'

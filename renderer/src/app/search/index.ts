export { GlobalSearch } from './GlobalSearch';
export { SettingsSearch } from './SettingsSearch';

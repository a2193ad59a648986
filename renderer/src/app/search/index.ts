export { GlobalSearch } from './GlobalSearch';
export { SettingsSearch } from './SettingsSearch';
export { matchScore } from './textIndex';
export {
  getSuggestedPages,
  prepareSearch,
  searchEverything,
  type MayOpen,
  type SearchHit,
  type SearchResult,
} from './searchEverything';
export { SETTINGS_SEARCH_INDEX, searchSettings, type FoundSetting, type SettingsSearchRow } from './searchSettings';

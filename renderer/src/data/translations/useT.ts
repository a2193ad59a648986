import { useCallback } from 'react';
import { useSettings } from '../settings/settingsStore';
import { translate } from './translations';

/** Gives the function from an English text to the text in the language of the settings. */
export function useT(): (text: string) => string {
  const language = useSettings().appearance.language;
  return useCallback((text) => translate(language, text), [language]);
}

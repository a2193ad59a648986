/*
 * Lists the languages on offer and looks them up by code. A missing or unknown code gives English,
 * so callers always get an entry.
 */
import type { LanguageCode } from '#shared/settings/settings';

export interface Language {
  code: LanguageCode;
  name: string;
  native: string;
  /**
   * Left out for languages written from left to right, never set to false.
   */
  rtl?: true;
}

export const DEFAULT_LANGUAGE = 'en';

const ENGLISH: Language = { code: 'en', name: 'English', native: 'English' };

/** The languages in the order of the picker. */
export const LANGUAGES: readonly Language[] = [
  ENGLISH,
  { code: 'ur', name: 'Urdu', native: 'اردو', rtl: true },
  { code: 'hi', name: 'Hindi', native: 'हिन्दी' },
  { code: 'ar', name: 'Arabic', native: 'العربية', rtl: true },
  { code: 'bn', name: 'Bengali', native: 'বাংলা' },
  { code: 'es', name: 'Spanish', native: 'Español' },
  { code: 'fr', name: 'French', native: 'Français' },
];

/** The language with this code; English for any other. */
export const languageInfo = (code?: string): Language =>
  LANGUAGES.find((language) => language.code === code) ?? ENGLISH;

/**
 * The comparison turns a missing `rtl` into false, so 'ur' gives true, and 'en' or no code gives
 * false.
 */
export const isRtl = (code?: string): boolean => languageInfo(code).rtl === true;

import { DesktopRegular, WeatherMoonRegular, WeatherSunnyRegular } from '@fluentui/react-icons';

/** The theme modes that a user can choose, in the order in which the top bar's button goes through them. */
export const THEME_MODES = [
  { key: 'light', label: 'Light', icon: <WeatherSunnyRegular /> },
  { key: 'dark', label: 'Dark', icon: <WeatherMoonRegular /> },
  { key: 'system', label: 'System', icon: <DesktopRegular /> },
] as const;

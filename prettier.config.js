export default {
  printWidth: 120,
  singleQuote: true,
  // White space in a template is part of what gets printed or stored.
  embeddedLanguageFormatting: 'off',
};

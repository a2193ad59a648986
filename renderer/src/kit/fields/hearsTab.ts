/**
 * For a box with a list, which takes the marked line at Tab. Where the list stands elsewhere in the page, Fluent UI's focus
 * manager would move the focus itself, and the box never hear of the key.
 */
export const HEARS_TAB = { 'data-tabster': JSON.stringify({ focusable: { ignoreKeydown: { Tab: true } } }) };

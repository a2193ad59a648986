/**
 * The mirror of the books changes in place. A view that reads it while it is drawn shows what was, unless it reads in
 * `useFromBooks`. What runs later reads what is: an event handler, an effect, the first value of a state.
 */
export const followedReads = {
  meta: {
    messages: {
      unfollowed: '{{view}} reads {{name}} once and misses its changes. Read it in `useFromBooks`.',
      sameList: '{{name}} stays the same list when it changes. Answer a copy: `[...{{name}}]`.',
    },
  },
  create: ({ sourceCode, report }) => ({
    ImportDeclaration(node) {
      if (!BOOKS.test(node.source.value)) return;
      const reads = sourceCode.getDeclaredVariables(node).filter(({ name }) => READS.test(name) && !FIXED.has(name));
      for (const { identifier } of reads.flatMap(({ references }) => references)) {
        const { name } = identifier;
        const view = viewDrawnWith(identifier);
        if (view) report({ node: identifier, messageId: 'unfollowed', data: { view, name } });
        const { parent } = identifier;
        if (parent.type === 'ArrowFunctionExpression' && takerOf(parent) === 'useFromBooks')
          report({ node: identifier, messageId: 'sameList', data: { name } });
      }
    },
  }),
};

const BOOKS = /^(#data|\.\.)\/books$/;
/** The lists of the mirror, and the lookups in them. */
const READS = /^([A-Z_]+|get[A-Z]\w*)$/;
/** What is named like them and never changes. */
const FIXED = new Set(['DOC_CONFIG', 'NON_LEDGER_DOC_KEYS', 'getDocKeyForTxnType']);

const VIEW = /^(use[A-Z]|[A-Z]\w*[a-z])/;
const CALLS_BACK_AT_ONCE = /^(useMemo|(flat)?[mM]ap|filter|find(Last)?(Index)?|some|every|reduce|forEach|toSorted)$/;

/** The component or hook that runs this code each time it is drawn, if one does. */
function viewDrawnWith(node) {
  if (takerOf(node) === 'useFromBooks') return undefined;
  for (let { parent } = node; parent; parent = parent.parent) {
    if (!/Function/.test(parent.type)) continue;
    const name = (parent.id ?? parent.parent.id)?.name;
    if (name) return VIEW.test(name) ? name : undefined;
    if (!CALLS_BACK_AT_ONCE.test(takerOf(parent))) return undefined;
  }
  return undefined;
}

/** The name of the function or method that is given this. */
const takerOf = ({ parent }) => parent.callee?.property?.name ?? parent.callee?.name;

/**
 * A number that is typed replaces the one in its box, however somebody came there. So there is one box for figures, and one
 * way to move the focus.
 */
export const figureBoxes = {
  meta: {
    messages: {
      ownBox: "Use the kit's `DecimalBox`: it selects its text, and refuses what can mean two figures.",
      ownFocus: "Use the kit's `focusOn`: it selects a figure also where the cursor is in its box already.",
    },
  },
  create: ({ report }) => ({
    ':matches(JSXAttribute, Property)[value.value=/^(decimal|number)$/]'({ name, key, value }) {
      const prop = name?.name ?? key?.name;
      if (prop === 'inputMode' || (prop === 'type' && name)) report({ node: value, messageId: 'ownBox' });
    },
    'CallExpression[callee.property.name="focus"]'(node) {
      report({ node, messageId: 'ownFocus' });
    },
  }),
};

/** The styles of a screen take their sizes from the theme, whose scale `kit/theme/scale.ts` describes. */
export const oneScale = {
  meta: {
    messages: {
      written: 'Take {{style}} from the theme, as `tokens.…`. kit/theme/scale.ts shows its scale.',
      between: '{{token}} is a step between those of the scale. kit/theme/scale.ts shows them.',
    },
  },
  create: ({ report }) => ({
    Property({ key, value }) {
      if (SCALED.test(key.name) && textsOf(value).some((text) => LENGTH.test(text)))
        report({ node: value, messageId: 'written', data: { style: key.name } });
    },
    'MemberExpression[object.name="tokens"]'({ property }) {
      if (BETWEEN.test(property.name)) report({ node: property, messageId: 'between', data: { token: property.name } });
    },
  }),
};

const SCALED = /^(fontSize|fontWeight|borderRadius|gap|rowGap|columnGap|padding\w*|margin\w*)$/;
const LENGTH = /[1-9](px|rem)\b/;
const BETWEEN = /^(fontWeight(Medium|Bold)|borderRadius(Small|Large)|spacing(Horizontal|Vertical)MNudge)$/;

/** The texts that a style's value is written in. */
function textsOf({ type, value, quasis }) {
  if (type === 'TemplateLiteral') return quasis.map((part) => part.value.raw);
  return type === 'Literal' ? [String(value)] : [];
}

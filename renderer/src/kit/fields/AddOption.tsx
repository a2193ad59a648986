import { Option, makeStyles, tokens } from '@fluentui/react-components';

const useStyles = makeStyles({
  add: { color: tokens.colorBrandForeground1, fontWeight: tokens.fontWeightSemibold },
});

/** The line of a picker that opens a form instead of choosing something. Typing never finds it. */
export function AddOption({ value, children }: { value: string; children: string }) {
  return (
    <Option value={value} text="" className={useStyles().add}>
      {children}
    </Option>
  );
}

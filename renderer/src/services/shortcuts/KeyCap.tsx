import { Badge } from '@fluentui/react-components';

/** A key combination, such as "Ctrl+F", in the look of a key. */
export const KeyCap = ({ children }: { children: string }) => (
  <Badge shape="rounded" appearance="tint" color="informative" dir="ltr">
    {children}
  </Badge>
);

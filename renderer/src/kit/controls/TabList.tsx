import {
  TabList as FluentTabList,
  makeStyles,
  mergeClasses,
  tokens,
  type TabListProps,
} from '@fluentui/react-components';

const useStyles = makeStyles({
  // The first tab's text stands below the page's other texts, without the room that Fluent UI leaves beside it. A tab
  // with a frame or a ground stands there with its edge.
  bare: { marginInlineStart: `calc(-1 * ${tokens.spacingHorizontalS})` },
});

/** Tabs over the part of a page or form that they change. */
export function TabList({ appearance, className, ...props }: TabListProps) {
  const { bare } = useStyles();
  return (
    <FluentTabList
      size="small"
      appearance={appearance}
      className={mergeClasses(!appearance && bare, className)}
      {...props}
    />
  );
}

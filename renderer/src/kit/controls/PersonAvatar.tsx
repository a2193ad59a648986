import type { HTMLAttributes } from 'react';
import { Avatar, useFluent, type AvatarProps, type SlotRenderFunction } from '@fluentui/react-components';

/** Somebody's picture or initials. Fluent turns these round on pages read from right to left: AK would be KA. */
export function PersonAvatar(props: AvatarProps) {
  const isTurned = useFluent().dir === 'rtl';
  return <Avatar {...props} initials={isTurned ? { children: turnedBack } : undefined} />;
}

const turnedBack: SlotRenderFunction<HTMLAttributes<HTMLSpanElement>> = (Initials, { children, ...props }) => (
  <Initials {...props}>{typeof children === 'string' ? [...children].reverse().join('') : children}</Initials>
);

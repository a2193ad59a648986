import type { HTMLAttributes } from 'react';
import { Avatar, useFluent, type AvatarProps, type SlotRenderFunction } from '@fluentui/react-components';

/**
 * A person's picture, or without one the initials. Fluent turns these round on pages that are read from right to left,
 * and Amna Khan would be "KA" there.
 */
export function PersonAvatar(props: AvatarProps) {
  const isTurned = useFluent().dir === 'rtl';
  return <Avatar {...props} initials={isTurned ? { children: turnedBack } : undefined} />;
}

const turnedBack: SlotRenderFunction<HTMLAttributes<HTMLSpanElement>> = (Initials, { children, ...props }) => (
  <Initials {...props}>{typeof children === 'string' ? [...children].reverse().join('') : children}</Initials>
);

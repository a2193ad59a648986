export { CheckoutPage } from './CheckoutPage';
export { pageFor, renderRoute, type Navigate } from './renderRoute';
export { PageBoundary } from './PageBoundary';
export { PermissionLockedNotice } from './PermissionLockedNotice';
export { PlaceholderPage } from './PlaceholderPage';

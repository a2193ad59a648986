export { readsHistory, renderRoute } from './renderRoute';
export { PageBoundary } from './PageBoundary';
export { PermissionLockedNotice } from './PermissionLockedNotice';
export { PageRights } from './PageRights';

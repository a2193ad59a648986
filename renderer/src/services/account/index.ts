// The shop's account, as screens use it.
export {
  startAccount,
  getSession,
  hasServed,
  writeSession,
  peekSignedOutNotice,
  clearSignedOutNotice,
  type Session,
} from '../cloud/session';
export { signOutAnew } from './auth';
export { AuthProvider, useAuth } from './AuthProvider';
export {
  checkDeployStatus,
  forgotPassword,
  googleLogin,
  markDeployCompleted,
  signup,
  validateOtp,
  type PendingAccount,
} from './accountCalls';
export {
  API_BASE_URL,
  HAS_OWN_ACCOUNTS,
  OUTSIDE_ADDRESSES,
  request,
  wayToService,
  type ApiEndpoint,
} from '../cloud/client';
export { useServiceAway } from '../cloud/serviceAway';
export { acceptedResponseSchema, type SessionBiller, type SessionUser } from '../cloud/answers';
export { applyBusinessDetails, applyRegistration, withUnsentNoted } from './businessDetails';

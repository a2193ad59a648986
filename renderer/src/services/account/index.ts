// What screens use of the shop's account.
export {
  startAccount,
  getSession,
  readSession,
  writeSession,
  savePendingBusinessProfile,
  readPendingBusinessProfile,
  peekSignedOutNotice,
  clearSignedOutNotice,
  type PendingBusinessProfile,
  type Session,
} from '../cloud/session';
export { AuthProvider, useAuth, type AuthContextValue } from './AuthProvider';
export {
  checkDeployStatus,
  desktopIdentity,
  forgotPassword,
  googleLogin,
  login,
  markDeployCompleted,
  signup,
  validateOtp,
  type Credentials,
  type Registration,
  type SignupResult,
} from './accountCalls';
export {
  API_BASE_URL,
  API_KEY,
  HAS_OWN_ACCOUNTS,
  OUTSIDE_ADDRESSES,
  ApiError,
  request,
  type ApiEndpoint,
  type RequestOptions,
} from '../cloud/client';
export {
  acceptedResponseSchema,
  genericResponseSchema,
  type GenericResponse,
  type SessionBiller,
  type SessionUser,
} from '../cloud/answers';
export { applyBusinessDetails, applyRegistration, withUnsentNoted } from './businessDetails';

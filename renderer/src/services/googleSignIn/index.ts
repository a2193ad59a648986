export { cancelSignInWithGoogle, signInWithGoogle } from './googleSignIn';

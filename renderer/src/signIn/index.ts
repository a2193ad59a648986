export { AuthFlow } from './AuthFlow';

export { InternationalPhoneInput } from './InternationalPhoneInput';

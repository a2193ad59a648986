export { InternationalPhoneInput, type InternationalPhoneInputProps } from './InternationalPhoneInput';

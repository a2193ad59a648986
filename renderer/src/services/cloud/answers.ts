import { ApiError } from '#shared/apiError';
import type { PermissionGrid } from '#shared/permissions/permissions';
import { isPlainObject } from '#shared/settings/merge';
import { NONSENSE, type AnswerSchema } from './client';
import { z } from './zod';

const id = z.union([z.string(), z.number()]).nullish();
const text = z.string().nullish();
const flag = z.union([z.string(), z.boolean(), z.number()]).nullish();

/** The fields of its user that a session keeps. */
const SAFE_USER_FIELDS = {
  id,
  username: text,
  first_name: text,
  last_name: text,
  email: text,
  phone: text,
  company: text,
  group_id: id,
  avatar: text,
  active: flag,
  gender: text,
  created_on: id,
  last_login: id,
  warehouse_id: id,
  biller_id: id,
  view_right: flag,
  edit_right: flag,
  allow_discount: flag,
  show_cost: flag,
  show_price: flag,
  dashboard_right: flag,
  disable_taxes: flag,
  // Only a member of the staff has these.
  tavo_owner_id: id,
  tavo_role: text,
  tavo_permissions: z.custom<PermissionGrid>(isPlainObject).nullish(),
  tavo_owner_username: text,
  tavo_owner_email: text,
};
const safeUserSchema = z.object(SAFE_USER_FIELDS);
export type SessionUser = z.infer<typeof safeUserSchema>;

/** The signed-in user as the service describes them. Whatever else it tells is kept. */
export const userSchema = z.looseObject(SAFE_USER_FIELDS);
export type UserRecord = z.infer<typeof userSchema>;

export const sanitizeUser = (user: UserRecord): SessionUser => safeUserSchema.parse(user);

const billerSchema = z.looseObject({ id, name: text, address: text, phone: text, email: text });
/** The shop as the service has it on bills. */
export type SessionBiller = z.infer<typeof billerSchema>;

const loginResponse = z.looseObject({
  success: z.unknown().optional(),
  status: z.unknown().optional(),
  user: userSchema.nullish(),
  token: text,
  client_id: id,
  biller: billerSchema.nullish(),
  message: text,
});

const genericResponse = z.looseObject({
  ...loginResponse.shape,
  id,
  registration_key: text,
  user_data: userSchema.nullish(),
  customer_id: id,
  sale_id: id,
  deploy_completed: z.unknown().optional(),
  menu_sync_pending: z.unknown().optional(),
  step: z.unknown().optional(),
  completed: z.unknown().optional(),
});
export type LoginResponse = z.infer<typeof loginResponse>;
export type GenericResponse = z.infer<typeof genericResponse>;
/** The answer to a registration or a one-time code. */
export type ProvisioningEnvelope = GenericResponse;

export const loginResponseSchema = readable(loginResponse);
export const genericResponseSchema = readable(genericResponse);

/** The same for calls that can be refused within a good status: with the service's sentence, or `otherwise`. */
export const acceptedResponseSchema = (otherwise: string): AnswerSchema<GenericResponse> => ({
  parse(sent) {
    const answer = genericResponseSchema.parse(sent);
    if (answer.success === false) throw new ApiError(answer.message?.trim() || otherwise, 200, answer);
    return answer;
  },
});

/** Rejects with a sentence for the user; the list of what is wrong is its cause. */
function readable<T>(schema: z.ZodType<T>): AnswerSchema<T> {
  return {
    parse(answer) {
      const { success, data, error } = schema.safeParse(answer);
      if (!success) throw new Error(NONSENSE, { cause: error });
      return data;
    },
  };
}

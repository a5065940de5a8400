/*
 * Reduces an account to a plain record, with times converted by toIsoTime and image always null.
 */
import type { Account } from '../state/accounts';
import { toIsoTime } from '../state/clock';

export const describeUser = ({ id, name, email, emailVerified, createdAt, updatedAt }: Account) => ({
  id,
  name,
  email,
  emailVerified,
  image: null,
  createdAt: toIsoTime(createdAt),
  updatedAt: toIsoTime(updatedAt),
});

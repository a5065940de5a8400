import type { Account } from '../state/accounts';
import { toTime } from '../state/clock';

export const describeUser = ({ id, name, email, emailVerified, createdAt, updatedAt }: Account) => ({
  id,
  name,
  email,
  emailVerified,
  image: null,
  createdAt: toTime(createdAt),
  updatedAt: toTime(updatedAt),
});

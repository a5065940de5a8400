import { expect, test } from 'vitest';
import { formatTransactionDate, getTransactionKind, listPageButtons } from './transaction-rules';

const gap = expect.stringContaining('gap');

test.each([
  [1, 1, [1]],
  [2, 5, [1, 2, 3, 4, 5]],
  [4, 7, [1, gap, 3, 4, 5, gap, 7]],
  [2, 7, [1, 2, 3, gap, 7]],
  [6, 7, [1, gap, 5, 6, 7]],
])('lists the page buttons for page %i of %i', (current, last, buttons) =>
  expect(listPageButtons(current, last)).toEqual(buttons),
);

test.each([
  ['usage', 'FREE monthly Credits', 'gift'],
  ['usage', 'Refund: no image', 'refund'],
  ['usage', 'refund: no image', 'usage'],
  ['topup', '50 Credits', 'topup'],
  ['adjustment', 'By hand', 'usage'],
])('a transaction of the type %s described as “%s” is shown as %s', (type, description, kind) => {
  const transaction = { id: '1', type, description, amount: 0, balanceAfter: 0, createdAt: null };
  expect(getTransactionKind(transaction)).toBe(kind);
});

test.each([
  [new Date(2026, 0, 5, 0, 10), '2026-01-05'],
  [new Date(2026, 0, 5, 23, 59), '2026-01-05'],
  ['soon', '—'],
  [null, '—'],
])('the transaction time %s is shown as %s', (time, date) => expect(formatTransactionDate(time)).toBe(date));

import { expect, test } from 'vitest';
import { validateEmail, validatePassword } from './credential-rules';

test.each([
  ['ada@glimbra.example', undefined],
  ['  ', 'emailRequired'],
  ['ada@glimbra', 'emailInvalid'],
  ['ada love@glimbra.example', 'emailInvalid'],
  [`${'a'.repeat(239)}@glimbra.example`, 'emailTooLong'],
  [`${'a'.repeat(238)}@glimbra.example`, undefined],
])('checks the e-mail address %j (error: %s)', (email, error) => {
  expect(validateEmail(email)).toEqual({ isValid: !error, ...(error && { error }) });
});

test.each([
  ['Abcdefg1', 'medium', []],
  ['Abcdefg1!', 'medium', []],
  ['Abcdefghij1!', 'strong', []],
  ['Abcdefghijk1', 'medium', []],
  ['abcdefgh', 'weak', ['passwordNeedsUppercase', 'passwordNeedsNumber']],
  ['', 'weak', ['passwordTooShort', 'passwordNeedsUppercase', 'passwordNeedsLowercase', 'passwordNeedsNumber']],
  [`Ab1!${'x'.repeat(125)}`, 'strong', ['passwordTooLong']],
])('rates the password %j as %s', (password, strength, errors) => {
  expect(validatePassword(password)).toEqual({ isValid: errors.length === 0, errors, strength });
});

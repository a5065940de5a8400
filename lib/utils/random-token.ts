/** Nine letters and digits: ids of things that live in one record or page. */
export function createRandomToken(): string {
  return Array.from({ length: 9 }, () => Math.floor(Math.random() * 36).toString(36)).join('');
}

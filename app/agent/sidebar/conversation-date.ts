const DAY_MS = 86_400_000;

/** Formats a date by its age as a time, "Yesterday", a weekday, or a day and month, in the system's locale. */
export function describeConversationDate(updatedAt: string, yesterday: string, now = Date.now()): string {
  const date = new Date(updatedAt);
  if (Number.isNaN(date.getTime())) return '';
  const days = Math.floor((now - date.getTime()) / DAY_MS);
  if (days === 0) return date.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' });
  if (days === 1) return yesterday;
  if (days > 1 && days < 7) return date.toLocaleDateString([], { weekday: 'short' });
  return date.toLocaleDateString([], { month: 'short', day: 'numeric' });
}

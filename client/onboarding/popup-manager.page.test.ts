/*
 * Runs the popup rules against the browser's real web storage. Finished versions live in
 * localStorage and the mark that a popup was shown lives in sessionStorage, so emptying only the
 * latter stands for a new session. The first and last tests use the app's own welcome rule, the
 * middle one a table made for the test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clearPopupStatesOnLogout, createPopupManager, markPopupSeen, shouldShowPopup } from './popup-manager';

const RECORD = 'glimbra-popup-states';
const guest = { isLoggedIn: false };
const user = { isLoggedIn: true };

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});
afterEach(() => vi.restoreAllMocks());

test('guests see the welcome dialog until it is finished, and not again after a sign-out', () => {
  expect([shouldShowPopup('welcome', guest), shouldShowPopup('welcome', user), shouldShowPopup('welcome')]).toEqual([
    true,
    false,
    true,
  ]);
  // A record with another schema version counts as no record, so even `seenVersion` 9 doesn't hide
  // the dialog. The next save replaces it.
  localStorage.setItem(RECORD, JSON.stringify({ schemaVersion: 2, popups: { welcome: { seenVersion: 9 } } }));
  expect(shouldShowPopup('welcome', guest)).toBe(true);

  vi.spyOn(Date, 'now').mockReturnValue(1234);
  markPopupSeen('welcome');
  expect(JSON.parse(localStorage.getItem(RECORD) ?? '')).toEqual({
    schemaVersion: 1,
    popups: { welcome: { seenVersion: 1, completedAt: 1234 } },
  });
  // The welcome rule has `clearOnLogout: false`, so only the session mark goes. The dialog stays
  // hidden because of the stored version.
  clearPopupStatesOnLogout();
  expect(sessionStorage.length).toBe(0);
  expect(shouldShowPopup('welcome', guest)).toBe(false);
});

test('shows one popup per session, by priority, and a finished one again in a new version', () => {
  const rule = { version: 1, priority: 1, condition: 'always', clearOnLogout: false } as const;
  const createManager = (tipsVersion: number) =>
    createPopupManager({
      tips: { ...rule, version: tipsVersion },
      news: { ...rule, clearOnLogout: true },
      offer: { ...rule, priority: 9, condition: 'logged-in-only' },
    });
  const popups = createManager(1);
  const listDue = (manager = popups, context = guest) =>
    (['tips', 'news', 'offer'] as const).filter((name) => manager.shouldShowPopup(name, context));

  // For guests, `tips` and `news` tie at priority 1 and the stable sort keeps the table's order.
  // `offer` has 9 but needs a signed-in user.
  expect([listDue(), listDue(popups, user)]).toEqual([['tips'], ['offer']]);
  popups.markPopupSeen('tips');
  expect(listDue()).toEqual([]); // only one per session
  sessionStorage.clear();
  expect(listDue()).toEqual(['news']);
  popups.markPopupSeen('news');
  sessionStorage.clear();
  // `tips` was finished at version 1, so only the manager whose rule says 2 finds it due.
  expect([listDue(), listDue(createManager(2))]).toEqual([[], ['tips']]);
  popups.clearPopupStatesOnLogout();
  expect(listDue()).toEqual(['news']);
});

test('the dialog can be finished even when web storage is full', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Both storages share this prototype, so both writes fail. The failed session mark gives no
  // warning.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  markPopupSeen('welcome');
  expect(warn.mock.calls[0]?.[0]).toBe('[PopupManager] Failed to save popup state to localStorage');
});

// Only the host opens windows. When a page would open one, it reports the URL to the host instead.
import { replaceDefault } from './default-action.page';
import type { PageSocket } from './socket.page';

const SAME_WINDOW = ['', '_self', '_top', '_parent'];

const staysInWindow = (target: string | null | undefined): boolean =>
  SAME_WINDOW.includes((target ?? '').toLowerCase());

const baseTarget = () => document.querySelector('base[target]')?.getAttribute('target');

/** Returns the clicked link, even when it is in a shadow tree. */
function linkOf(event: MouseEvent): HTMLAnchorElement | HTMLAreaElement | undefined {
  return event
    .composedPath()
    .find(
      (node): node is HTMLAnchorElement | HTMLAreaElement =>
        (node instanceof HTMLAnchorElement || node instanceof HTMLAreaElement) && node.href !== '',
    );
}

export function refuseNewWindows(socket: PageSocket): void {
  const report = (url: string) => socket.send({ kind: 'new-window', url });

  const onClick = (event: MouseEvent) => {
    const link = linkOf(event);
    if (!link || link.hasAttribute('download') || event.button === 2) return;
    const opensTab = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
    if (opensTab || !staysInWindow(link.target || baseTarget())) replaceDefault(event, () => report(link.href));
  };
  addEventListener('click', onClick, { capture: true });
  addEventListener('auxclick', onClick, { capture: true });

  const onSubmit = (event: SubmitEvent) => {
    const form = event.target;
    if (!(form instanceof HTMLFormElement)) return;
    const target = event.submitter?.getAttribute('formtarget') ?? form.getAttribute('target') ?? baseTarget();
    if (!staysInWindow(target)) replaceDefault(event, () => report(form.action));
  };
  addEventListener('submit', onSubmit, { capture: true });

  window.open = (url = '', target) => {
    const absoluteUrl = new URL(url, document.baseURI).href;
    if (target && staysInWindow(target)) location.assign(absoluteUrl);
    else report(absoluteUrl);
    return null;
  };
}

/** The selectors that count as each state, in addition to the real one. */
const shown = {
  ':hover': '[data-show~="hover"], :has([data-show~="hover"])',
  ':active': '[data-show~="active"]',
  ':focus-visible': '[data-show~="focus-visible"], [data-show~="focus-inside"] :is(button, [role="slider"])',
  ':focus-within': '[data-show~="focus-within"], :has([data-show~="focus-within"])',
};

/**
 * Lets an element look hovered or focused without a pointer: `data-show="hover"` counts as `:hover`. Rewrites the
 * page's own style sheets, and does so again when the development server replaces them.
 */
export function showStates() {
  const rewrite = () => {
    for (const sheet of document.querySelectorAll('style')) {
      const css = sheet.textContent ?? '';
      if (css.includes('[data-show')) continue;
      let next = css.replaceAll('@media (hover: hover)', '@media all');
      for (const [state, others] of Object.entries(shown)) {
        // After a backslash, it is part of a class name.
        next = next.replaceAll(new RegExp(`(?<!\\\\)${state}`, 'g'), `:is(${state}, ${others})`);
      }
      if (next !== css) sheet.textContent = next;
    }
  };
  rewrite();
  new MutationObserver(rewrite).observe(document.head, { childList: true, subtree: true, characterData: true });
}

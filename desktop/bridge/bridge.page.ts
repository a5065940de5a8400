// Gives our pages the bridge object. Runs before the first script of a page.
export {};

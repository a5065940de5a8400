import { agent } from './agent';
import { ai } from './ai';
import { auth, invitation, userMenu, verifyResult } from './auth';
import { common, errors, siteNotices } from './common';
import { credits } from './credits';
import { iconGenerator } from './icon-generator';
import { aiEdit, basicEdit, segment, upscale, vectorize } from './image-tools';
import { history, materials, storage, sync } from './materials';
import { mcp } from './mcp';
import { onboarding, tutorial } from './onboarding';
import { userSettings } from './user-settings';
import { landing, mobile, outdatedBrowser, siteMode } from './web';

/** The English texts. Every other language has to match their structure. */
export const en = {
  common,
  iconGenerator,
  userSettings,
  auth,
  userMenu,
  credits,
  ai,
  materials,
  history,
  onboarding,
  mobile,
  siteNotices,
  errors,
  siteMode,
  aiEdit,
  basicEdit,
  vectorize,
  upscale,
  invitation,
  verifyResult,
  landing,
  outdatedBrowser,
  sync,
  storage,
  segment,
  mcp,
  tutorial,
  agent,
};

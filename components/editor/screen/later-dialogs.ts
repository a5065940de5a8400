/**
 * Dialogs that the editor will open and that are still to be made. While one is null, menus and toolbars leave out what
 * would lead to it. Whoever makes one exports it here, loaded on demand: the screen has all its wires ready. Dialogs that
 * edit an image have a table of their own, `components/ai/tools/image-tools.ts`.
 */
import type { ComponentType } from 'react';
import { CreditsDialog as Credits, InvitationDialog as InvitationCodes } from '@/components/account';
import { MaterialsLibrary as Library, type MaterialsLibraryProps } from '@/components/materials';

interface DialogState {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
}

export interface UserSettingsDialogProps extends DialogState {
  readonly currentName: string;
  /** Rejects with what the user is told. */
  readonly onUpdateName: (name: string) => Promise<void>;
  readonly onRestartTutorial?: () => void;
}

export interface CreditsDialogProps extends DialogState {
  readonly openTopupOnOpen?: boolean;
  readonly onTopupAutoOpenHandled?: () => void;
}

type Later<Props> = ComponentType<Props> | null;

export const UserSettingsDialog: Later<UserSettingsDialogProps> = null;
export const CreditsDialog: Later<CreditsDialogProps> = Credits;
export const InvitationDialog: Later<DialogState> = InvitationCodes;
export const MaterialsLibrary: Later<MaterialsLibraryProps> = Library;

/** The host's request to the page before the application quits or the window closes. */

/** `leave`: there is no unsaved work, or the user discards it. */
export type LeaveAnswer = 'leave' | 'stay';

export interface LeaveRequestMessage {
  readonly id: string;
}

export interface LeaveAnswerMessage {
  readonly id: string;
  readonly result: LeaveAnswer;
}

/** If the user can't be asked, the application stays open, so that no work is lost. */
export const failedLeaveRequest = (id: string): LeaveAnswerMessage => ({ id, result: 'stay' });

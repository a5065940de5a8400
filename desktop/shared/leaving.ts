/** The host's question to the page before it ends with it, or closes its window. */

/** `leave`: nothing is unsaved any more, or the user gives it up. */
export type LeaveAnswer = 'leave' | 'stay';

export interface LeaveRequestMessage {
  readonly id: string;
}

export interface LeaveAnswerMessage {
  readonly id: string;
  readonly result: LeaveAnswer;
}

/** Nothing may get lost because the question could not be put. */
export const failedLeaveRequest = (id: string): LeaveAnswerMessage => ({ id, result: 'stay' });

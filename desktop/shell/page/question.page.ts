import { type HostDecision, type PageQuestion, QUESTION_PATH } from './protocol';

/** Blocks the page until the host has allowed or refused a key or navigation. Without a response, it is allowed. */
export function askHost(ticket: string, question: PageQuestion): HostDecision {
  const request = new XMLHttpRequest();
  request.open('POST', `${QUESTION_PATH}?${ticket}`, false);
  try {
    request.send(JSON.stringify(question));
    return request.responseText === 'refuse' ? 'refuse' : 'allow';
  } catch {
    return 'allow';
  }
}

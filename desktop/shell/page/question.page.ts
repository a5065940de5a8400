import { type PageAnswer, type PageQuestion, QUESTION_PATH } from './protocol';

/** Asks the host and holds the page until it answers: what comes next depends on it. Without an answer, allow. */
export function askHost(ticket: string, question: PageQuestion): PageAnswer {
  const request = new XMLHttpRequest();
  request.open('POST', `${QUESTION_PATH}?${ticket}`, false);
  try {
    request.send(JSON.stringify(question));
    return request.responseText === 'refuse' ? 'refuse' : 'allow';
  } catch {
    return 'allow';
  }
}

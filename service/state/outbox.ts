// Records the emails that the service would send, and executes the actions of their links.
import { createUniqueId } from '@/lib/utils/random-token';

export interface Mail {
  readonly email: string;
  readonly subject: string;
  readonly url: string;
}

interface PendingLink {
  readonly callbackUrl: string;
  readonly open: () => void;
}

export class Outbox {
  readonly mails: Mail[] = [];
  private readonly links = new Map<string, PendingLink>();

  constructor(private readonly print: (text: string) => void) {}

  send(mail: Mail): void {
    this.mails.push(mail);
    this.print(`Mail to ${mail.email}: ${mail.subject}\n${mail.url}`);
  }

  /** Returns the token that identifies the link in its URL. It works once. */
  createLink(link: PendingLink): string {
    const token = createUniqueId();
    this.links.set(token, link);
    return token;
  }

  take(token: string): PendingLink | undefined {
    const link = this.links.get(token);
    this.links.delete(token);
    return link;
  }
}

// Links that the service would send by mail. Opening one does what it was sent for.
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

  /** The text that stands for the action in a link's address. It works once. */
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

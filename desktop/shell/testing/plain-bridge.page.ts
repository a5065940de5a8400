// A bridge script for tests: pages get the bare transport.
import { connectTransport, runsInApplicationPage } from '../page/transport.page';

if (runsInApplicationPage()) Object.defineProperty(window, 'transport', { value: connectTransport() });

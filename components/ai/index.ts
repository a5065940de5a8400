export { AIWebSocketProvider } from './AIWebSocketProvider';

// The browser takes longest to start. It is asked for first, and the program loads meanwhile.
import { app } from '../shell'

void app.requestSingleInstanceLock()
void app.prepare()
await import('./app')

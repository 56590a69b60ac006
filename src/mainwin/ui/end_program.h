// How the program ends, whoever asks for it.
#pragma once

class Application;

// Without questions: saves, cancels what runs, and leaves the event loop.
void EndProgram();
// Ends with the session or on a signal, and tells errors that nobody caught. Once, at start.
void WatchForTheEnd(Application& application);

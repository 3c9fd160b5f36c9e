#pragma once

/// The main thread is the one that recorded itself at start-up. Before that, no thread is.
void RecordMainThread();
bool CurrentThreadIsMainThread();

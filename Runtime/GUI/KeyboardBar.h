#pragma once

namespace Nuvak {

/// The controls of a bar along the bottom of the window, which shows what is typed while the on-screen keyboard is
/// open.
void RunKeyboardBar();
/// It covers all from there on.
float GetKeyboardBarTop();

} // namespace Nuvak

#pragma once

namespace Nuvak {

/// Whether the processor draws for the current context, since there is no graphics card. That is good enough for the
/// game, but smooth edges would take it three times as long.
bool IsRenderedInSoftware();

} // namespace Nuvak

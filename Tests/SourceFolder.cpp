#include "Tests/SourceFolder.h"

namespace Nuvak {
inline namespace Tests {

// The one file that differs from checkout to checkout, so that all others come from the compiler's cache.
std::string GetSourceFolder() { return SOURCE_FOLDER; }

} // namespace Tests
} // namespace Nuvak

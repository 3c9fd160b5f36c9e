// Digests in lower-case hexadecimal. They name things; neither is fit to keep a secret.
#pragma once

#include <string>
#include <string_view>

namespace Nuvak {

std::string MD5HexString(std::string_view bytes);
std::string SHA1HexString(std::string_view bytes);

} // namespace Nuvak

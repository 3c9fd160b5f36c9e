#include "Runtime/Web/Digests.h"

#include "Runtime/Utilities/Text.h"

#include <openssl/evp.h>

#include <span>

namespace Nuvak {

static std::string DigestToHex(const EVP_MD* kind, std::string_view bytes) {
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    EVP_Digest(bytes.data(), bytes.size(), digest, &size, kind, nullptr);
    std::string text;
    for (const unsigned char byte : std::span(digest, size)) text += FormatString("%02x", byte);
    return text;
}

std::string MD5HexString(std::string_view bytes) { return DigestToHex(EVP_md5(), bytes); }
std::string SHA1HexString(std::string_view bytes) { return DigestToHex(EVP_sha1(), bytes); }

} // namespace Nuvak

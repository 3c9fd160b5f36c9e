// Whether this build has the address or the thread sanitiser. GCC and clang each say so in their own way.
#pragma once

namespace Nuvak {

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
#define NUVAK_SANITIZED 1
#elif defined(__has_feature)
#define NUVAK_SANITIZED (__has_feature(address_sanitizer) || __has_feature(thread_sanitizer))
#else
#define NUVAK_SANITIZED 0
#endif

} // namespace Nuvak

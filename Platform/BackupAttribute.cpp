#include "Platform/BackupAttribute.h"

#include <cstdint>
#include <sys/xattr.h>

namespace Nuvak {

static constexpr const char* kAttribute = "user.nuvak.no-backup";

int AddAppleAttribute(const char* path) {
    const uint8_t value = 1;
    return setxattr(path, kAttribute, &value, sizeof value, 0);
}

int HasModifiedAttribute(const char* path) {
    uint8_t value = 1;
    return getxattr(path, kAttribute, &value, sizeof value) < 0 ? -1 : value;
}

} // namespace Nuvak

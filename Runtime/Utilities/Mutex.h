#pragma once

#include <mutex>

namespace Nuvak {

/// A recursive mutex that can also be asked whether another thread holds it.
class Mutex : public std::recursive_mutex {
public:
    /// False when the calling thread itself holds it.
    bool IsLocked() {
        if (!try_lock()) return true;
        unlock();
        return false;
    }
};

} // namespace Nuvak

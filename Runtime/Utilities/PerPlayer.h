// State outside of the player's own objects that is as new in each player as in the first one of the process.
#pragma once

#include <utility>

namespace Nuvak {

/// What a PerPlayer is to the list of all.
class PerPlayerState {
public:
    /// For a player that ends.
    static void ResetAll() {
        for (PerPlayerState* state = s_Newest; state; state = state->m_Older) state->Reset();
    }

protected:
    PerPlayerState() : m_Older(std::exchange(s_Newest, this)) {}
    ~PerPlayerState() = default;

private:
    virtual void Reset() = 0;

    static inline PerPlayerState* s_Newest = nullptr;
    PerPlayerState* const m_Older;
};

/// A value that the end of a player sets back. Stands in a function as `static PerPlayer<T> value;`, which the main
/// thread is the first to call.
template <class T> class PerPlayer final : PerPlayerState {
public:
    T& operator*() { return m_Value; }

private:
    void Reset() override { m_Value = T(); }

    T m_Value{};
};

} // namespace Nuvak

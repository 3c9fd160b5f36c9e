// The names of views, on which all peers agree, and who hands them out.
#pragma once

#include "Runtime/NetworkKit/Bits.h"

#include <deque>

namespace Nuvak {

/// A player's ID. The server has 0; clients count up from 1, and no ID comes back.
using NetworkPlayer = int;
inline constexpr NetworkPlayer kServerPlayer = 0, kNoPlayer = -1;

/// All zero is no ID.
struct NetworkViewID {
    enum class Type : uint32_t {
        Allocated, ///< while the game runs, by the player who owns the view then
        Scene,     ///< in a level's text; the server owns the view
    };

    // What fits into the packed form.
    static constexpr uint32_t kHighestAllocatedID = 0x1FFFFFFF, kHighestSceneID = 0x3FFF, kHighestLevelPrefix = 0x7FFF;

    uint32_t levelPrefix = 0; ///< tells the views of one level from those of the level before
    uint32_t id = 0;
    Type type = Type::Allocated;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(id, "m_ID");
        transfer.Transfer(type, "m_Type");
    }

    bool IsAssigned() const { return *this != NetworkViewID(); }
    bool IsSceneID() const { return type == Type::Scene; }
    bool operator==(const NetworkViewID&) const = default;
    std::string ToString() const;

    /// In 16 bits or in 32. One that doesn't fit goes as no ID.
    void Write(BitWriter& message) const;
    static NetworkViewID Read(BitReader& message);
};

/// The server hands out IDs in batches of consecutive numbers, so a client can name a new view without asking, and the
/// number tells whose view it is.
class ViewIDAllocator {
public:
    static constexpr uint32_t kUsualBatchSize = 50;
    static constexpr int kMostBatchesOfClient = 4096;

    /// The batch size is at least 1.
    void Reset(uint32_t batchSize, NetworkPlayer server, NetworkPlayer self);
    uint32_t GetBatchSize() const { return m_BatchSize; }

    /// On the server: the next batch, for a player.
    uint32_t AllocateBatch(NetworkPlayer player);
    /// Gives this peer a batch. False for a number whose IDs don't exist.
    bool AddBatch(uint32_t batch);

    size_t CountFreeIDs() const;
    /// No ID when none is free.
    NetworkViewID Allocate();

    /// A client knows only its own batches, and takes the server for the owner of the others.
    NetworkPlayer FindOwner(const NetworkViewID& id) const;

private:
    struct Range {
        uint32_t first, count;
    };

    uint32_t m_BatchSize = kUsualBatchSize;
    NetworkPlayer m_Server = kServerPlayer, m_Self = kNoPlayer;
    std::vector<NetworkPlayer> m_BatchOwners;
    std::vector<uint32_t> m_OwnBatches;
    std::deque<Range> m_FreeRanges;
};

} // namespace Nuvak

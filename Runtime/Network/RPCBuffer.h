// The calls that a server keeps for players who join later, in the order in which they were made.
#pragma once

#include "Runtime/Network/ConnectedPlayer.h"

#include <functional>
#include <map>

namespace Nuvak {

/// What a call can be removed by.
struct CallOrigin {
    NetworkPlayer sender;
    int group;
    NetworkViewID viewID = {};     ///< none for an instantiation
    NetworkViewID rootViewID = {}; ///< of an instantiation: the first view on the root of the copy
};

struct BufferedRPC : CallOrigin {
    std::string name;
    BitWriter body;
};

class RPCBuffer {
public:
    /// False when the sender has used up his share, or clients together theirs. The server's own always fit.
    bool Add(BufferedRPC call);
    /// Answers with their number.
    size_t Remove(const std::function<bool(const BufferedRPC&)>& isRemoved);

    const std::vector<BufferedRPC>& GetCalls() const { return m_Calls; }

private:
    std::vector<BufferedRPC> m_Calls;
    std::map<NetworkPlayer, size_t> m_BytesOfClient;
    size_t m_BytesOfAllClients = 0;
};

} // namespace Nuvak

#include "Runtime/Network/RPCBuffer.h"

#include "Runtime/Network/NetworkLog.h"

namespace Nuvak {

static constexpr size_t kMostBytesOfClient = 2 << 20, kMostBytesOfAllClients = 32 << 20;

static size_t GetFootprint(const BufferedRPC& call) {
    return sizeof call + call.name.size() + call.body.GetBytes().size();
}

bool RPCBuffer::Add(BufferedRPC call) {
    if (call.sender != kServerPlayer) {
        const size_t bytes = GetFootprint(call);
        if (m_BytesOfAllClients + bytes > kMostBytesOfAllClients ||
            m_BytesOfClient[call.sender] + bytes > kMostBytesOfClient) {
            NetworkError("RPC '%s' of player %d was dropped because the RPC buffer is full.", call.name, call.sender);
            return false;
        }
        m_BytesOfClient[call.sender] += bytes;
        m_BytesOfAllClients += bytes;
    }
    NetworkInfo("Added RPC '%s' to buffer.", call.name);
    m_Calls.push_back(std::move(call));
    return true;
}

size_t RPCBuffer::Remove(const std::function<bool(const BufferedRPC&)>& isRemoved) {
    return std::erase_if(m_Calls, [&](const BufferedRPC& call) {
        if (!isRemoved(call)) return false;
        NetworkInfo("RPC %s with %s, player ID %d and group %d, removed from RPC buffer.", call.name, call.viewID,
                    call.sender, call.group);
        if (call.sender != kServerPlayer) {
            m_BytesOfAllClients -= GetFootprint(call);
            if ((m_BytesOfClient[call.sender] -= GetFootprint(call)) == 0) m_BytesOfClient.erase(call.sender);
        }
        return true;
    });
}

} // namespace Nuvak

// A password never travels. Who asks for it sends random bytes, and gets back their digest with the password as key.
#pragma once

#include "Runtime/NetworkKit/Bits.h"

#include <array>

namespace Nuvak {

class PasswordChallenge {
public:
    /// One that was never asked before.
    static PasswordChallenge Create();
    static PasswordChallenge Read(BitReader& message);
    void Write(BitWriter& message) const { message.WriteBytes(m_Bytes); }

    void WriteProof(BitWriter& message, std::string_view password) const { message.WriteBytes(Prove(password)); }
    /// Reads a proof. Any will do for the empty password.
    bool CheckProof(BitReader& message, std::string_view password) const;

private:
    using Proof = std::array<uint8_t, 32>;
    Proof Prove(std::string_view password) const;

    std::array<uint8_t, 16> m_Bytes = {};
};

/// A number that nobody can guess.
uint64_t CreateToken();

} // namespace Nuvak

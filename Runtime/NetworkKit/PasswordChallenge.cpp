#include "Runtime/NetworkKit/PasswordChallenge.h"

#include <openssl/crypto.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>

#include <stdexcept>

namespace Nuvak {

static void FillRandomly(std::span<uint8_t> bytes) {
    if (RAND_bytes(bytes.data(), static_cast<int>(bytes.size())) != 1)
        throw std::runtime_error("The system gives no random numbers.");
}

uint64_t CreateToken() {
    std::array<uint8_t, sizeof(uint64_t)> bytes;
    FillRandomly(bytes);
    return std::bit_cast<uint64_t>(bytes);
}

PasswordChallenge PasswordChallenge::Create() {
    PasswordChallenge challenge;
    FillRandomly(challenge.m_Bytes);
    return challenge;
}

PasswordChallenge PasswordChallenge::Read(BitReader& message) {
    PasswordChallenge challenge;
    message.ReadBytes(challenge.m_Bytes);
    return challenge;
}

bool PasswordChallenge::CheckProof(BitReader& message, std::string_view password) const {
    Proof proof;
    message.ReadBytes(proof);
    return password.empty() || CRYPTO_memcmp(proof.data(), Prove(password).data(), proof.size()) == 0;
}

PasswordChallenge::Proof PasswordChallenge::Prove(std::string_view password) const {
    Proof proof;
    const char* key = password.empty() ? "" : password.data();
    if (!HMAC(EVP_sha256(), key, static_cast<int>(password.size()), m_Bytes.data(), m_Bytes.size(), proof.data(),
              nullptr))
        throw std::runtime_error("The system has no SHA-256.");
    return proof;
}

} // namespace Nuvak

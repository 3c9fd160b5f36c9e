// The name of a shader property as one number, so that property sheets compare numbers and never text.
//
// The top two bits tell the kinds apart: 00 is a name of a material or shader, numbered as it is first seen; 01, 10 and
// 11 are built-in vectors, matrices and textures, whose values are the same for everybody. Numbers hold for the run
// only: files store the text.
#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <string_view>

namespace Nuvak {

class FastPropertyName {
public:
    /// An unset name, which no property has.
    constexpr FastPropertyName() = default;
    explicit FastPropertyName(std::string_view name) { SetName(name); }
    /// So that scripts can write `material->SetFloat("_Shine", 1)`. Code that runs for every draw keeps its names.
    FastPropertyName(const char* name) { SetName(name); }

    /// Any thread may set names: materials are read on the loading thread.
    void SetName(std::string_view name);
    /// "<noninit>" when unset. Of several spellings of one built-in value it is the first.
    const std::string& GetName() const;

    /// Stored as its text.
    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        std::string name = IsSet() ? GetName() : "";
        transfer.Transfer(name, "name");
        if constexpr (TransferFunction::kIsReading) SetName(name);
    }

    bool IsSet() const { return m_Value != kUnset; }
    bool IsBuiltinVector() const { return Kind() == kBuiltinVector; }
    bool IsBuiltinMatrix() const { return Kind() == kBuiltinMatrix; }
    bool IsBuiltinTexture() const { return Kind() == kBuiltinTexture && IsSet(); }

    auto operator<=>(const FastPropertyName&) const = default;

private:
    static constexpr uint32_t kUnset = 0xFFFFFFFF;
    static constexpr uint32_t kKindMask = 0xC0000000;
    static constexpr uint32_t kBuiltinVector = 0x40000000;
    static constexpr uint32_t kBuiltinMatrix = 0x80000000;
    static constexpr uint32_t kBuiltinTexture = 0xC0000000;

    class Table;

    uint32_t Kind() const { return m_Value & kKindMask; }

    uint32_t m_Value = kUnset;
};

} // namespace Nuvak

// The name of a shader property as one number, so that property sheets compare numbers and never text.
//
// The top two bits tell the kinds apart: 00 is a name of a material or shader, numbered as it is first seen; 01, 10 and
// 11 are built-in vectors, matrices and textures, whose low bits index the values in BuiltinShaderValues. Numbers hold
// for the run only: files store the text.
#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <string_view>

class FastPropertyName {
public:
    static constexpr int kBuiltinVectorCount = 74;
    static constexpr int kBuiltinMatrixCount = 12;
    static constexpr int kBuiltinTextureCount = 11;

    /// An unset name, which no property has.
    constexpr FastPropertyName() = default;
    explicit FastPropertyName(std::string_view name) { SetName(name); }

    /// Any thread may set names: materials are read on the loading thread.
    void SetName(std::string_view name);
    /// "<noninit>" when unset. Of several spellings of one built-in value it is the first.
    const std::string& GetName() const;

    bool IsSet() const { return m_Value != kUnset; }
    bool IsBuiltinVector() const { return Kind() == kBuiltinVector; }
    bool IsBuiltinMatrix() const { return Kind() == kBuiltinMatrix; }
    bool IsBuiltinTexture() const { return Kind() == kBuiltinTexture && IsSet(); }
    /// Where BuiltinShaderValues keeps the value of a built-in name.
    int BuiltinIndex() const { return static_cast<int>(m_Value & ~kKindMask); }

    auto operator<=>(const FastPropertyName&) const = default;

private:
    static constexpr uint32_t kUnset = 0xFFFFFFFF;
    static constexpr uint32_t kKindMask = 0xC0000000;
    static constexpr uint32_t kBuiltinVector = 0x40000000;
    static constexpr uint32_t kBuiltinMatrix = 0x80000000;
    static constexpr uint32_t kBuiltinTexture = 0xC0000000;

    class Table;

    explicit constexpr FastPropertyName(uint32_t value) : m_Value(value) {}
    uint32_t Kind() const { return m_Value & kKindMask; }

    uint32_t m_Value = kUnset;
};

#include "Tools/FieldText.h"

#include "Runtime/BaseClasses/LayerPairs.h"
#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/Math/Angles.h"
#include "Runtime/Utilities/SuggestName.h"
#include "Tools/AppendBytes.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>
#include <set>
#include <stdexcept>

namespace Nuvak {

namespace {

/// Walks over stored bytes. Alignment counts from their start.
class ByteReader {
public:
    explicit ByteReader(std::span<const std::byte> bytes) : m_Bytes(bytes) {}

    std::span<const std::byte> Read(size_t size) {
        if (size > GetBytesLeft()) throw std::runtime_error("An object is shorter than its class says.");
        m_Position += size;
        return m_Bytes.subspan(m_Position - size, size);
    }
    template <class T> T Read() {
        T value;
        std::memcpy(&value, Read(sizeof(T)).data(), sizeof(T));
        return value;
    }
    void Align() { Read(std::min(-m_Position & 3, GetBytesLeft())); }

    /// The count of an array, whose elements take a byte or more each.
    uint32_t ReadCount() {
        const auto count = Read<uint32_t>();
        if (count > GetBytesLeft()) throw std::runtime_error("An array is shorter than it says.");
        return count;
    }

    size_t GetBytesLeft() const { return m_Bytes.size() - m_Position; }
    /// What was read since a copy of this reader stood elsewhere.
    std::span<const std::byte> GetBytesSince(const ByteReader& start) const {
        return m_Bytes.subspan(start.m_Position, m_Position - start.m_Position);
    }

private:
    std::span<const std::byte> m_Bytes;
    size_t m_Position = 0;
};

bool IsPointer(const TypeTree& field) { return field.type.starts_with("PPtr<"); }
std::string_view GetTargetClass(const TypeTree& field) {
    return std::string_view(field.type).substr(5, field.type.size() - 6);
}
bool IsText(const TypeTree& field) { return field.type == "string" || field.type == "FastPropertyName"; }
bool HoldsArray(const TypeTree& field) {
    return IsText(field) || (!field.children.empty() && field.children[0]->isArray);
}
const TypeTree& GetElement(const TypeTree& array) { return *array.children[1]; }
bool IsByte(const TypeTree& field) { return field.type == "UInt8" || field.type == "SInt8" || field.type == "char"; }
bool IsTextMap(const TypeTree& element) { return element.type == "pair" && IsText(*element.children[0]); }

/// Small values of numbers, such as vectors, are written whole.
bool IsSmallValue(const TypeTree& field) {
    return field.children.size() <= 4 &&
           std::ranges::all_of(field.children, [](const auto& child) { return child->type == "float"; });
}

/// Passes over a field and gives its bytes, without the padding behind it. Adds the pointers that it finds.
std::span<const std::byte> Skip(const TypeTree& field, ByteReader& bytes,
                                std::vector<SerializedPointer>* pointers = nullptr) {
    const ByteReader start = bytes;
    if (field.isArray) {
        const TypeTree& element = GetElement(field);
        const uint32_t count = bytes.ReadCount();
        if (element.children.empty())
            bytes.Read(count * static_cast<size_t>(element.byteSize));
        else
            for (uint32_t i = 0; i < count; ++i) Skip(element, bytes, pointers);
    } else if (IsPointer(field) && pointers)
        pointers->push_back(bytes.Read<SerializedPointer>());
    else if (field.children.empty())
        bytes.Read(static_cast<size_t>(field.byteSize));
    else
        for (const auto& child : field.children) Skip(*child, bytes, pointers);

    const std::span<const std::byte> skipped = bytes.GetBytesSince(start);
    if (field.flags & kAlignedAfter) bytes.Align();
    return skipped;
}

/// Calls `visit` with a value of the number type that a field names. False when it names none.
template <class Visit> bool VisitNumberType(std::string_view type, Visit visit) {
    const auto visitIf = [&]<class T>(T value) { return GetTypeName<T>() == type && (visit(value), true); };
    return visitIf(float()) || visitIf(int32_t()) || visitIf(uint32_t()) || visitIf(uint8_t()) || visitIf(int8_t()) ||
           visitIf(char()) || visitIf(uint16_t()) || visitIf(int16_t()) || visitIf(double()) || visitIf(int64_t()) ||
           visitIf(uint64_t());
}

/// `char` is the type of letters to charconv, and a small number here.
template <class T> using Number = std::conditional_t<std::same_as<T, char>, signed char, T>;

template <class T> std::string PrintNumber(T value) {
    char text[32];
    return {text, std::to_chars(text, std::end(text), static_cast<Number<T>>(value)).ptr};
}

template <class T> bool ParseNumber(const std::string& text, T& value) {
    Number<T> number{};
    const auto [end, error] = [&, first = text.data(), last = text.data() + text.size()] {
        if constexpr (std::is_unsigned_v<Number<T>>)
            if (text.starts_with("0x")) return std::from_chars(first + 2, last, number, 16);
        return std::from_chars(first, last, number);
    }();
    value = static_cast<T>(number);
    return error == std::errc() && end == text.data() + text.size() && !std::isnan(number);
}

/// An angle of a rotation between -180 and 180 degrees, so that every rotation has one way to be written.
float WrapDegrees(float degrees) { return std::remainder(degrees, 360.f) + 0.f; } // no -0

Quaternionf RotationFromDegrees(const Vector3f& degrees) {
    return EulerDegreesToQuaternion({WrapDegrees(degrees.x), WrapDegrees(degrees.y), WrapDegrees(degrees.z)});
}

/// The bits of a BitField.
std::vector<EnumName> ListLayerBits() {
    std::vector<EnumName> names;
    for (int layer = 0; layer < 32; ++layer)
        if (const std::string_view name = TagManager::GetLayerName(layer); !name.empty())
            names.push_back({name, int64_t{1} << layer});
    return names;
}

/// The name of a mode or the list of flags; nothing when the names don't say all of the value.
std::optional<TextNode> PrintNames(FieldNames names, int64_t value) {
    if (!names.list) return {};
    TextNode flags = TextNode::List();
    for (const auto& [name, named] : names.list()) {
        if (!names.areBits && named == value) return TextNode::Scalar(std::string(name));
        if (!names.areBits || !std::has_single_bit(static_cast<uint64_t>(named)) || !(value & named)) continue;
        flags.Add(TextNode::Scalar(std::string(name)));
        value &= ~named;
    }
    return names.areBits && value == 0 ? std::optional(flags) : std::nullopt;
}

/// The pairs that aren't in the set, each below its higher layer; nothing when the names don't say it all.
std::optional<TextNode> PrintMissingPairs(const LayerPairs& pairs) {
    TextNode text = TextNode::Map();
    LayerPairs named;
    if (pairs.m_Rows.size() != named.m_Rows.size()) return {};
    for (int layer = 0; layer < LayerPairs::kLayerCount; ++layer) {
        uint32_t missing = 0;
        for (int other = 0; other <= layer; ++other) {
            if (pairs.Has(layer, other)) continue;
            missing |= 1u << other;
            named.Set(layer, other, false);
        }
        const std::optional<TextNode> others = PrintNames({&ListLayerBits, true}, missing);
        const std::string_view name = TagManager::GetLayerName(layer);
        if (missing && (!others || name.empty())) return {};
        if (missing) text.Add(std::string(name), *others);
    }
    return pairs.m_Rows == named.m_Rows ? std::optional(text) : std::nullopt;
}

// Text to bytes

/// The texts that give a field, each over the ones before.
using Texts = std::vector<const TextNode*>;

class BytesBuilder {
public:
    BytesBuilder(const PointerReader& readPointer, ContentErrors& errors, size_t likelySize = 0)
        : m_ReadPointer(readPointer), m_Errors(errors) {
        m_Bytes.reserve(likelySize);
    }

    std::vector<std::byte> TakeBytes() { return std::move(m_Bytes); }

    void WriteComposite(const TypeTree& field, const Texts& texts, ByteReader& defaults) {
        for (const TextNode* text : texts) CheckNames(field, *text);
        for (const auto& child : field.children) {
            Texts childTexts;
            for (const TextNode* text : texts)
                if (const TextNode* childText = text->Find(child->name)) childTexts.push_back(childText);
            WriteField(*child, childTexts, defaults);
        }
    }

private:
    void WriteField(const TypeTree& field, const Texts& texts, ByteReader& defaults) {
        if (field.isArray)
            WriteArray(field, texts, defaults);
        else if (field.children.empty())
            WriteLeaf(field, texts, defaults);
        else if (IsPointer(field))
            WritePointer(field, texts, defaults);
        else if (HoldsArray(field)) {
            if (field.names.list && !texts.empty() && !texts.back()->scalar.empty())
                ReadNames(field.names, *texts.back()); // reports any other text
            WriteField(*field.children[0], texts, defaults);
        } else if (field.type == "LayerPairs" && !texts.empty() && !texts.back()->Find("m_Rows"))
            WriteLayerPairs(field, *texts.back(), defaults);
        else
            WriteCompositeValue(field, texts, defaults);

        if (field.flags & kAlignedAfter) {
            defaults.Align();
            m_Bytes.resize((m_Bytes.size() + 3) & ~size_t{3});
        }
    }

    /// A list or a colour's digits give the whole value, a mapping single fields of what was there before.
    void WriteCompositeValue(const TypeTree& field, const Texts& texts, ByteReader& defaults) {
        const auto list = std::find_if(texts.rbegin(), texts.rend(), [&](const TextNode* text) {
            return text->kind == TextNode::Kind::List || (text->kind == TextNode::Kind::Scalar && IsColor(field));
        });
        if (list == texts.rend()) return WriteComposite(field, texts, defaults);
        if (list == texts.rbegin()) return WriteCompactValue(field, **list, defaults);

        BytesBuilder whole(m_ReadPointer, m_Errors);
        whole.WriteCompactValue(field, **list, defaults);
        ByteReader wholeBytes(whole.m_Bytes);
        if (m_Errors.IsEmpty()) WriteComposite(field, {list.base(), texts.end()}, wholeBytes);
    }

    void CheckNames(const TypeTree& field, const TextNode& text) {
        if (text.kind == TextNode::Kind::Scalar || text.kind == TextNode::Kind::List) {
            const std::vector<std::string> names = ListTextFields(field);
            return ReportExpected(text, names.empty() ? "no fields" : "{" + names.front() + ": ...}");
        }
        for (const TextNode& entry : text.children)
            if (std::ranges::none_of(field.children, [&](const auto& child) { return child->name == entry.key; }))
                m_Errors.Add(entry, field.type + " has no field '" + entry.key + "'." + SuggestField(entry.key, field));
    }

    /// One that is looked for too far up has its group named too.
    static std::string SuggestField(const std::string& name, const TypeTree& fields) {
        for (const auto& group : fields.children)
            if (name.size() > 1 && FindTypeTreeByPath(*group, name)) // not the x of any vector
                return " Did you mean '" + group->name + ": {" + name + ": ...}'?";
        return SuggestName(name, ListTextFields(fields));
    }

    void WriteLeaf(const TypeTree& field, const Texts& texts, ByteReader& defaults) {
        const std::span<const std::byte> defaultBytes = defaults.Read(static_cast<size_t>(field.byteSize));
        if (texts.empty()) return AppendBytes(m_Bytes, defaultBytes);
        const TextNode& text = *texts.back();
        if (field.type == "bool") {
            if (text.scalar != "true" && text.scalar != "false") ReportExpected(text, "true or false");
            Append(m_Bytes, text.scalar == "true");
        } else
            VisitNumberType(field.type, [&]<class T>(T value) {
                const bool isNumber = ParseNumber(text.scalar, value);
                if (!isNumber && field.names.list)
                    value = static_cast<T>(ReadNames(field.names, text));
                else if (!isNumber)
                    ReportExpected(text, DescribeRange<T>());
                Append(m_Bytes, value);
            });
    }

    int64_t ReadNames(FieldNames names, const TextNode& text) {
        if (!names.areBits || text.kind != TextNode::Kind::List) return ReadEnumName(names.list(), text, m_Errors);
        int64_t bits = 0;
        for (const TextNode& item : text.children) bits |= ReadEnumName(names.list(), item, m_Errors);
        return bits;
    }

    template <class T> static std::string DescribeRange() {
        if constexpr (std::is_floating_point_v<T>) return "a number";
        using Limits = std::numeric_limits<Number<T>>;
        return "a whole number from " + PrintNumber(Limits::min()) + " to " + PrintNumber(Limits::max());
    }

    void WritePointer(const TypeTree& field, const Texts& texts, ByteReader& defaults) {
        const int defaultID = defaults.Read<SerializedPointer>().fileID;
        TextNode text;
        if (!texts.empty())
            text = *texts.back();
        else if (defaultID != 0)
            text = TextNode::Scalar(std::to_string(defaultID));

        if (text.kind == TextNode::Kind::Scalar)
            Append(m_Bytes, m_ReadPointer(text, GetTargetClass(field)));
        else {
            if (text.kind != TextNode::Kind::Null)
                ReportExpected(text, "the path of " + WithArticle(GetTargetClass(field)));
            Append(m_Bytes, SerializedPointer());
        }
    }

    void WriteArray(const TypeTree& array, const Texts& texts, ByteReader& defaults) {
        const TypeTree& element = GetElement(array);
        const uint32_t defaultCount = defaults.ReadCount();
        if (texts.empty()) {
            Append(m_Bytes, defaultCount);
            if (IsSmallValue(element)) // pixels and vertices, by the million
                return AppendBytes(m_Bytes, defaults.Read(defaultCount * static_cast<size_t>(element.byteSize)));
            for (uint32_t i = 0; i < defaultCount; ++i) WriteField(element, {}, defaults);
            return;
        }
        for (uint32_t i = 0; i < defaultCount; ++i) Skip(element, defaults);

        const TextNode& text = *texts.back();
        if (IsByte(element))
            WriteBytes(array.father->type == "string", text);
        else if (text.kind == TextNode::Kind::Map && IsTextMap(element))
            WriteTextMap(array, text);
        else if (text.kind == TextNode::Kind::List) {
            Append(m_Bytes, static_cast<uint32_t>(text.children.size()));
            for (const TextNode& child : text.children) WriteElement(array, child);
        } else
            ReportExpected(text, IsTextMap(element) ? "a mapping {...}" : "a list [...]");
    }

    void WriteElement(const TypeTree& array, const TextNode& text) {
        ByteReader defaults(array.defaultElement);
        WriteField(GetElement(array), {&text}, defaults);
    }

    void WriteBytes(bool isText, const TextNode& text) {
        const std::optional<std::string> bytes = isText ? text.scalar : DecodeBase64(text.scalar);
        if (text.kind != TextNode::Kind::Scalar || !bytes)
            return ReportExpected(text, isText ? "a text" : "bytes as base64");
        Append(m_Bytes, static_cast<uint32_t>(bytes->size()));
        AppendBytes(m_Bytes, std::as_bytes(std::span(*bytes)));
    }

    void WriteTextMap(const TypeTree& array, const TextNode& text) {
        Append(m_Bytes, static_cast<uint32_t>(text.children.size()));
        for (const TextNode& entry : text.children) {
            TextNode pair = TextNode::List();
            pair.file = entry.file;
            pair.line = entry.line;
            pair.Add(TextNode::Scalar(entry.key));
            pair.Add(entry);
            WriteElement(array, pair);
        }
    }

    /// The text says which pairs aren't in the set.
    void WriteLayerPairs(const TypeTree& field, const TextNode& text, ByteReader& defaults) {
        Skip(field, defaults);
        LayerPairs pairs;
        for (const TextNode& entry : text.children) {
            TextNode key = TextNode::Scalar(entry.key);
            key.file = entry.file;
            key.line = entry.line;
            const auto bits = static_cast<uint32_t>(ReadNames({&ListLayerBits, true}, entry));
            const int layer = std::countr_zero(static_cast<uint32_t>(ReadEnumName(ListLayerBits(), key, m_Errors)));
            for (int other = 0; layer < LayerPairs::kLayerCount && other < LayerPairs::kLayerCount; ++other)
                if (bits >> other & 1) pairs.Set(layer, other, false);
        }
        Append(m_Bytes, static_cast<uint32_t>(pairs.m_Rows.size()));
        AppendBytes(m_Bytes, std::as_bytes(std::span(pairs.m_Rows)));
    }

    /// A composite that is written as a list.
    void WriteCompactValue(const TypeTree& field, const TextNode& text, ByteReader& defaults) {
        const std::vector<TextNode>& items = text.children;
        ByteReader itemDefaults = defaults;
        Skip(field, defaults);
        if (field.type == "Quaternionf" && items.size() == 3) {
            Vector3f degrees;
            for (int axis = 0; axis < 3; ++axis)
                if (!ParseNumber(items[static_cast<size_t>(axis)].scalar, degrees[axis]) || std::isinf(degrees[axis]))
                    ReportExpected(text, "degrees");
            Append(m_Bytes, RotationFromDegrees(degrees));
        } else if (const auto color = ParseHexColor(text.scalar)) {
            field.type == "ColorRGBA32" ? Append(m_Bytes, *color) : Append(m_Bytes, ColorRGBAf::FromRGBA32(*color));
        } else if (field.type == "BitField") {
            Append(m_Bytes, static_cast<uint32_t>(ReadNames({&ListLayerBits, true}, text)));
        } else if (field.type == "ColorRGBA32" && items.size() == 4) {
            for (const TextNode& item : items) {
                uint8_t channel = 0;
                if (!ParseNumber(item.scalar, channel)) ReportExpected(item, DescribeRange<uint8_t>());
                Append(m_Bytes, channel);
            }
        } else if ((field.type == "pair" || field.type == "ColorRGBAf" || IsVector(field)) &&
                   items.size() == field.children.size()) {
            for (size_t i = 0; i < items.size(); ++i) WriteField(*field.children[i], {&items[i]}, itemDefaults);
        } else
            ReportExpected(text, DescribeCompactValue(field));
    }

    static bool IsColor(const TypeTree& field) { return field.type.starts_with("ColorRGBA"); }
    static bool IsVector(const TypeTree& field) { return field.type.starts_with("Vector"); }

    static std::string DescribeCompactValue(const TypeTree& field) {
        if (IsVector(field)) return std::to_string(field.children.size()) + " numbers";
        if (field.type == "Quaternionf") return "three angles in degrees";
        if (field.type == "ColorRGBA32") return "a colour like e4572e or [228, 87, 46, 255]";
        if (IsColor(field)) return "a colour like e4572e or [0.9, 0.3, 0.2, 1]";
        return field.type == "pair" ? "a list of two" : "{" + field.children[0]->name + ": ...}";
    }

    void ReportExpected(const TextNode& text, std::string_view expected) {
        constexpr size_t kLongestQuote = 60;
        const std::string quote =
            text.scalar.substr(0, kLongestQuote) + (text.scalar.size() > kLongestQuote ? "..." : "");
        const std::string field = text.key.empty() ? "" : " for '" + text.key + "'";
        const std::string found = text.kind == TextNode::Kind::Scalar ? "'" + quote + "'"
                                  : text.kind == TextNode::Kind::List
                                      ? "a list of " + std::to_string(text.children.size())
                                  : text.kind == TextNode::Kind::Map ? "a mapping"
                                                                     : "nothing";
        m_Errors.Add(text, "Expected " + std::string(expected) + field + ", found " + found + ".");
    }

    const PointerReader& m_ReadPointer;
    ContentErrors& m_Errors;
    std::vector<std::byte> m_Bytes;
};

// Bytes to text

class BytesDescriber {
public:
    /// Whole values also have the fields that are as the defaults.
    explicit BytesDescriber(const PointerPrinter& printPointer, bool areWhole = false)
        : m_PrintPointer(printPointer), m_AreWhole(areWhole) {}

    /// The fields that differ from the defaults, without those that are left out.
    TextNode ReadComposite(const TypeTree& field, ByteReader& bytes, ByteReader& defaults,
                           std::span<const std::string_view> leftOut, bool isWhole) {
        TextNode text = TextNode::Map();
        for (const auto& child : field.children) {
            ByteReader bytesBehind = bytes, defaultsBehind = defaults;
            const bool isDefault = std::ranges::equal(Skip(*child, bytesBehind), Skip(*child, defaultsBehind));
            if ((!isDefault || isWhole || m_AreWhole) && std::ranges::find(leftOut, child->name) == leftOut.end())
                text.Add(child->name, ReadField(*child, bytes, defaults));
            bytes = bytesBehind;
            defaults = defaultsBehind;
        }
        return text;
    }

    TextNode ReadField(const TypeTree& field, ByteReader& bytes, ByteReader& defaults) {
        TextNode text = ReadValue(field, bytes, defaults);
        if (field.flags & kAlignedAfter) {
            bytes.Align();
            defaults.Align();
        }
        return text;
    }

private:
    TextNode ReadValue(const TypeTree& field, ByteReader& bytes, ByteReader& defaults) {
        if (field.isArray) return ReadArray(field, bytes, defaults);
        if (HoldsArray(field)) return ReadField(*field.children[0], bytes, defaults);
        if (field.children.empty()) {
            defaults.Read(static_cast<size_t>(field.byteSize));
            return ReadLeaf(field, bytes);
        }
        if (IsPointer(field)) {
            defaults.Read<SerializedPointer>();
            const auto pointer = bytes.Read<SerializedPointer>();
            return pointer.pathID ? TextNode::Scalar(m_PrintPointer(pointer, GetTargetClass(field))) : TextNode();
        }
        if (field.type == "BitField") return ReadLayers(field, bytes, defaults);
        if (field.type == "LayerPairs") return ReadLayerPairs(field, bytes, defaults);
        if (field.type == "Quaternionf") return ReadRotation(field, bytes, defaults);
        if (field.type == "pair" || field.type == "ColorRGBAf" || field.type == "ColorRGBA32")
            return ReadCompactValue(field, bytes, defaults);
        return ReadComposite(field, bytes, defaults, {}, IsSmallValue(field));
    }

    TextNode ReadLeaf(const TypeTree& field, ByteReader& bytes) {
        if (field.type == "bool") return TextNode::Scalar(bytes.Read<uint8_t>() ? "true" : "false");
        TextNode text;
        VisitNumberType(field.type, [&]<class T>(T value) {
            value = bytes.Read<T>();
            text = TextNode::Scalar(PrintNumber(value));
            if constexpr (std::is_integral_v<T>)
                text = PrintNames(field.names, static_cast<int64_t>(value)).value_or(text);
        });
        return text;
    }

    TextNode ReadLayers(const TypeTree& field, ByteReader& bytes, ByteReader& defaults) {
        const std::optional<TextNode> names = PrintNames({&ListLayerBits, true}, ByteReader(bytes).Read<uint32_t>());
        return names.value_or(ReadComposite(field, bytes, defaults, {}, true));
    }

    TextNode ReadLayerPairs(const TypeTree& field, ByteReader& bytes, ByteReader& defaults) {
        ByteReader rows = bytes;
        LayerPairs pairs;
        pairs.m_Rows.resize(rows.ReadCount());
        for (uint32_t& row : pairs.m_Rows) row = rows.Read<uint32_t>();
        return PrintMissingPairs(pairs).value_or(ReadComposite(field, bytes, defaults, {}, true));
    }

    TextNode ReadCompactValue(const TypeTree& field, ByteReader& bytes, ByteReader& defaults) {
        TextNode text = TextNode::List();
        if (field.type == "ColorRGBA32") {
            defaults.Read<uint32_t>();
            for (int channel = 0; channel < 4; ++channel)
                text.Add(TextNode::Scalar(PrintNumber(bytes.Read<uint8_t>())));
        } else
            for (const auto& child : field.children) text.Add(ReadField(*child, bytes, defaults));
        return text;
    }

    /// In degrees when they give the very same rotation.
    TextNode ReadRotation(const TypeTree& field, ByteReader& bytes, ByteReader& defaults) {
        ByteReader start = bytes;
        const auto rotation = start.Read<Quaternionf>();
        const Vector3f exact = QuaternionToEulerDegrees(rotation);
        for (const float precision : {1.f, 10.f, 100.f, 1000.f}) {
            Vector3f degrees;
            for (int axis = 0; axis < 3; ++axis)
                degrees[axis] = WrapDegrees(std::round(exact[axis] * precision) / precision);
            const Quaternionf same = RotationFromDegrees(degrees);
            if (std::memcmp(&same, &rotation, sizeof(same)) != 0) continue;
            TextNode text = TextNode::List();
            for (int axis = 0; axis < 3; ++axis) text.Add(TextNode::Scalar(PrintNumber(degrees[axis])));
            bytes = start;
            defaults.Read<Quaternionf>();
            return text;
        }
        return ReadComposite(field, bytes, defaults, {}, IsSmallValue(field));
    }

    TextNode ReadArray(const TypeTree& array, ByteReader& bytes, ByteReader& defaults) {
        const TypeTree& element = GetElement(array);
        for (uint32_t count = defaults.ReadCount(); count > 0; --count) Skip(element, defaults);

        const uint32_t count = bytes.ReadCount();
        if (IsByte(element)) {
            const std::string content(reinterpret_cast<const char*>(bytes.Read(count).data()), count);
            return TextNode::Scalar(array.father->type == "string" ? content : EncodeBase64(content));
        }
        TextNode text = TextNode::List();
        for (uint32_t i = 0; i < count; ++i) {
            ByteReader elementDefaults(array.defaultElement);
            text.Add(ReadField(element, bytes, elementDefaults));
        }
        return IsTextMap(element) ? MakeMappingIfPossible(std::move(text)) : text;
    }

    /// A mapping holds each name once.
    static TextNode MakeMappingIfPossible(TextNode pairs) {
        TextNode mapping = TextNode::Map();
        std::set<std::string> names;
        for (const TextNode& pair : pairs.children) {
            if (!names.insert(pair.children[0].scalar).second) return pairs;
            mapping.Add(pair.children[0].scalar, pair.children[1]);
        }
        return mapping;
    }

    const PointerPrinter& m_PrintPointer;
    const bool m_AreWhole;
};

} // namespace

int64_t ReadEnumName(std::span<const EnumName> names, const TextNode& text, ContentErrors& errors) {
    const auto named = std::ranges::find(names, text.scalar, &EnumName::name);
    if (named != names.end()) return named->value;
    std::vector<std::string> possible;
    for (const EnumName& entry : names) possible.emplace_back(entry.name);
    const std::string complaint =
        text.scalar.empty() ? "Expected one name." : "'" + text.scalar + "' means nothing here.";
    errors.Add(text, complaint + SuggestName(text.scalar, possible));
    return 0;
}

std::vector<std::byte> BuildObjectBytes(const TypeTree& layout, std::span<const std::byte> defaults,
                                        std::span<const TextNode* const> texts, const PointerReader& readPointer,
                                        ContentErrors& errors) {
    BytesBuilder builder(readPointer, errors, defaults.size());
    ByteReader reader(defaults);
    builder.WriteComposite(layout, {texts.begin(), texts.end()}, reader);
    return builder.TakeBytes();
}

TextNode DescribeObjectBytes(const TypeTree& layout, std::span<const std::byte> bytes,
                             std::span<const std::byte> defaults, const PointerPrinter& printPointer,
                             std::span<const std::string_view> leftOut) {
    ByteReader reader(bytes), defaultReader(defaults);
    TextNode text = BytesDescriber(printPointer).ReadComposite(layout, reader, defaultReader, leftOut, false);
    if (reader.GetBytesLeft()) throw std::runtime_error("An object is longer than its class says.");
    return text;
}

TextNode DescribeValue(const TypeTree& field, std::span<const std::byte> bytes) {
    const PointerPrinter printPointer = [](SerializedPointer, std::string_view) { return "."; };
    ByteReader reader(bytes), sameReader(bytes);
    return BytesDescriber(printPointer, true).ReadField(field, reader, sameReader);
}

std::vector<SerializedPointer> FindPointers(const TypeTree& layout, std::span<const std::byte> bytes,
                                            std::string_view fieldName) {
    std::vector<SerializedPointer> pointers;
    ByteReader reader(bytes);
    for (const auto& field : layout.children) Skip(*field, reader, field->name == fieldName ? &pointers : nullptr);
    return pointers;
}

size_t FindFieldOffset(const TypeTree& layout, std::span<const std::byte> bytes, std::string_view fieldName) {
    ByteReader reader(bytes);
    for (const auto& field : layout.children) {
        if (field->name == fieldName) break;
        Skip(*field, reader);
    }
    return bytes.size() - reader.GetBytesLeft();
}

std::optional<ColorRGBA32> ParseHexColor(std::string_view text) {
    std::string digits(text.substr(text.starts_with('#')));
    if (digits.size() == 6) digits += "ff";
    uint32_t rgba = 0;
    if (digits.size() != 8 || std::from_chars(digits.data(), digits.data() + 8, rgba, 16).ptr != digits.data() + 8)
        return std::nullopt;
    const auto channel = [&](int shift) { return static_cast<uint8_t>(rgba >> shift); };
    return ColorRGBA32{channel(24), channel(16), channel(8), channel(0)};
}

} // namespace Nuvak

// Turns the stored bytes of an object into text and back, over the layout of its class. How a value is written depends
// on its type alone:
//
//   numbers, truth values, texts    30, true, Front wheel
//   modes and flags                 Limited, [PositionZ, RotationX]: see EnumNames.h; or the number
//   sets of layers                  [Default, Water], or {m_Bits: 17}
//   pairs of layers                 {Debris: [Default, Water], Bike: [Rider]} for all but these, or {m_Rows: [-1, ...]}
//   composites                      {x: 1, y: 2, z: 0}; what is left out keeps its default
//   vectors                         also [1, 2, 0]
//   colours                         [1, 0.5, 0, 1], or ff8000 or ff8000ff
//   rotations                       [0, 0, 45] in degrees, or {x: 0, y: 0, z: 0.38, w: 0.92}
//   arrays                          [1, 2, 3]; bytes as base64
//   maps                            {key: value} when the key is a text, else [[key, value]]
//   pointers                        whatever the caller makes of them
#pragma once

#include "Runtime/Math/Color.h"
#include "Runtime/Serialize/PointerConverter.h"
#include "Tools/ClassLayouts.h"
#include "Tools/TextNode.h"

namespace Nuvak {

/// Finds what a text points to; `className` is the class of target that the field takes. For a pointer that the
/// defaults hold, the text is the instance ID of its target and has no file.
using PointerReader = std::function<SerializedPointer(const TextNode& text, std::string_view className)>;
/// Names the target of a pointer that isn't null.
using PointerPrinter = std::function<std::string(SerializedPointer pointer, std::string_view className)>;

/// 0, and an error, when the text is none of the names.
int64_t ReadEnumName(std::span<const EnumName> names, const TextNode& text, ContentErrors& errors);

/// The bytes of an object: each field as the last of the texts gives it, or else as in `defaults`.
std::vector<std::byte> BuildObjectBytes(const TypeTree& layout, std::span<const std::byte> defaults,
                                        std::span<const TextNode* const> texts, const PointerReader& readPointer,
                                        ContentErrors& errors);

/// The fields in which an object differs from the defaults, but for those that are left out. Throws std::runtime_error
/// when the bytes are damaged.
TextNode DescribeObjectBytes(const TypeTree& layout, std::span<const std::byte> bytes,
                             std::span<const std::byte> defaults, const PointerPrinter& printPointer,
                             std::span<const std::string_view> leftOut = {});

/// The whole of a value, with what is as the defaults. A pointer that isn't null is just ".".
TextNode DescribeValue(const TypeTree& field, std::span<const std::byte> bytes);

/// What the pointers in one field lead to, in stored order.
std::vector<SerializedPointer> FindPointers(const TypeTree& layout, std::span<const std::byte> bytes,
                                            std::string_view fieldName);

/// Where a field begins. Only those before it are read.
size_t FindFieldOffset(const TypeTree& layout, std::span<const std::byte> bytes, std::string_view fieldName);

/// rrggbb or rrggbbaa, with or without '#'.
std::optional<ColorRGBA32> ParseHexColor(std::string_view text);

} // namespace Nuvak

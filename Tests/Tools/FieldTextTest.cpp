#include "Tools/FieldText.h"

#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/Serialize/BinaryReadTransfer.h"

#include <gmock/gmock.h>

#include <random>

namespace {

/// A text that gives every field of a layout a value, but for the pointers.
TextNode InventText(const TypeTree& field, std::mt19937& random) {
    const std::string number = std::to_string(random() % 100);
    if (field.type.starts_with("PPtr<")) return {};
    if (field.type == "string") return TextNode::Scalar(std::string(random() % 4, '#') + number);
    if (field.type == "bool") return TextNode::Scalar(random() % 2 ? "true" : "false");
    if (field.byteSize > 0 && field.children.empty())
        return TextNode::Scalar(field.type == "float" ? "-" + number + ".1" : number);

    if (field.children.empty() || !field.children[0]->isArray) {
        TextNode fields = TextNode::Map();
        for (const auto& child : field.children) fields.Add(child->name, InventText(*child, random));
        return fields;
    }
    const TypeTree& element = *field.children[0]->children[1];
    if (element.byteSize == 1 && element.children.empty())
        return TextNode::Scalar(EncodeBase64(std::string(random() % 4, '\xFF')));
    TextNode list = TextNode::List();
    for (auto count = random() % 4; count > 0; --count) list.Add(InventText(element, random));
    return list;
}

} // namespace

TEST(FieldText, EveryClassReadsWhatIsBuiltForItAndItsTextBuildsTheSameAgain) {
    std::mt19937 random(1);
    ClassLayouts layouts;
    for (const std::string& name : ListClassNames("Object"))
        for (int round = 0; round < 5; ++round) {
            SCOPED_TRACE(name);
            const ClassLayout& layout = *layouts.Find(name);
            ContentErrors errors;
            const auto build = [&](const TextNode& text) {
                return BuildObjectBytes(layout.fields, layout.defaults, std::array{&text}, {}, errors);
            };
            TextNode invented = InventText(layout.fields, random);
            std::erase_if(invented.children, [](const TextNode& field) { return field.key == "m_Script"; });
            const std::vector<std::byte> bytes = build(invented);
            const std::string text = PrintText(DescribeObjectBytes(layout.fields, bytes, layout.defaults, {}));
            EXPECT_EQ(build(ParseText(text, name, errors)), bytes) << text;
            EXPECT_THAT(errors.GetMessages(), testing::IsEmpty());

            const std::unique_ptr<Object> object(Object::ProduceObject(layout.classID, 0));
            MemoryCacher cache(bytes);
            BinaryReadTransfer transfer(cache, 0, bytes.size());
            object->VirtualTransfer(transfer);
            EXPECT_FALSE(transfer.IsOutOfRange()) << text;
            EXPECT_EQ(transfer.GetBytesLeft(), 0u) << text;
        }
    TagManager::SetupBuiltinTagsAndLayers();
}

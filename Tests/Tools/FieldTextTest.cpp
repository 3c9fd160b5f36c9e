#include "Tools/FieldText.h"

#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/Serialize/BinaryReadTransfer.h"
#include "Tests/EveryClass.h"

#include <gmock/gmock.h>

TEST(FieldText, EveryClassReadsWhatIsBuiltForItAndItsTextBuildsTheSameAgain) {
    EveryClass everyClass(EveryClass::kOtherValues);
    const PointerReader readNull = [](const TextNode&, std::string_view) { return SerializedPointer(); };
    ClassLayouts layouts;
    for (const std::string& name : ListClassNames("Object"))
        for (int round = 0; round < 5; ++round) {
            SCOPED_TRACE(name);
            const ClassLayout& layout = *layouts.Find(name);
            ContentErrors errors;
            const auto build = [&](const TextNode& text) {
                return BuildObjectBytes(layout.fields, layout.defaults, std::array{&text}, readNull, errors);
            };
            const std::vector<std::byte> bytes = build(everyClass.DescribeFields(name));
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

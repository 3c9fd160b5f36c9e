// One Transfer function under all four kinds of transfer.

#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/TransferUtility.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct Crate {
    bool isOpen = false;
    std::string label;
    int16_t weight = 0;
    std::vector<Vector3f> corners;
    PPtr<Transform> place;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(isOpen, "isOpen");
        transfer.Transfer(label, "label");
        transfer.Transfer(weight, "weight");
        transfer.Align();
        transfer.Transfer(corners, "corners");
        transfer.Transfer(place, "place");
    }
};

std::vector<std::byte> Write(Crate crate) {
    std::vector<std::byte> bytes;
    BinaryWriteTransfer(bytes).Transfer(crate, "");
    return bytes;
}

Crate Read(std::span<const std::byte> bytes) {
    MemoryCacher cache(bytes);
    Crate crate;
    BinaryReadTransfer(cache, 0, bytes.size()).Transfer(crate, "");
    return crate;
}

} // namespace

TEST(Transfer, PacksFieldsAndPadsOnlyWhereAsked) {
    Crate crate{.isOpen = true, .label = "ab", .weight = -2, .corners = {}, .place = {}};
    crate.place.SetInstanceID(-12);
    constexpr char kExpected[] = "\1"
                                 "\2\0\0\0ab\0"
                                 "\xFE\xFF\0\0"
                                 "\0\0\0\0"
                                 "\xF4\xFF\xFF\xFF\0\0\0\0";
    EXPECT_TRUE(std::ranges::equal(Write(crate), std::as_bytes(std::span(kExpected, sizeof(kExpected) - 1))));

    for (const char* label : {"", "a", "abc", "abcd"}) { // an empty text is padded like any other
        crate.label = label;
        const Crate copy = Read(Write(crate));
        EXPECT_EQ(copy.label, label);
        EXPECT_EQ(copy.weight, -2);
        EXPECT_EQ(copy.place, crate.place);
    }
}

TEST(Transfer, ACountThatCannotBeIsReportedOnceAndLeavesZeros) {
    Crate crate{.isOpen = true, .label = "", .weight = 7, .corners = {{1, 2, 3}}, .place = {}};
    crate.place.SetInstanceID(-12);
    constexpr size_t kCornerCount = 12;
    for (const size_t position : {kCornerCount, kCornerCount + 3}) { // one too many, and a negative count
        std::vector<std::byte> bytes = Write(crate);
        bytes[position] = position == kCornerCount ? std::byte{2} : std::byte{0xFF};
        const ReportedMessages reported;
        const Crate copy = Read(bytes);
        EXPECT_EQ(copy.weight, 7);
        EXPECT_TRUE(copy.corners.empty());
        EXPECT_EQ(copy.place.GetInstanceID(), 0);
        EXPECT_THAT(reported.messages, ElementsAre(HasSubstr("The file 'MemoryStream' is corrupted!")));
    }
}

TEST(Transfer, TypeTreesLeadToTheFieldsOfAnObject) {
    Transform transform;
    TypeTree tree;
    GenerateTypeTree(transform, tree);
    EXPECT_EQ(tree.type, "Transform");
    EXPECT_EQ(tree.byteSize, -1);
    EXPECT_EQ(FindTypeTreeByPath(tree, "m_LocalPosition")->byteSize, 12);
    EXPECT_EQ(FindTypeTreeByPath(tree, "m_Father")->type, "PPtr<Transform>");
    const TypeTree& y = *FindTypeTreeByPath(tree, "m_LocalPosition.y");
    EXPECT_EQ(y.fieldPointer, &transform.GetLocalPosition().y);
    EXPECT_EQ(y.fieldPointer, reinterpret_cast<std::byte*>(&transform) + y.bytePosition);
    for (const char* path : {"m_LocalPosition.w", "m_LocalPosition.", "y"})
        EXPECT_EQ(FindTypeTreeByPath(tree, path), nullptr) << path;
}

TEST(Transfer, StrongReferencesLeadDownAHierarchyAndACopyLosesItsFather) {
    Transform* chain[3];
    for (size_t i = 0; i < 3; ++i) {
        chain[i] = CreateGameObjectWithComponents("Link").GetComponent<Transform>();
        chain[i]->SetParent(i ? chain[i - 1] : nullptr);
    }
    EXPECT_THAT(CollectStrongReferences(*chain[1]),
                ElementsAre(chain[1], chain[1]->GetGameObject(), chain[2], chain[2]->GetGameObject()));

    Transform copy;
    ReadObjectFromBuffer(copy, WriteObjectToBuffer(*chain[1]));
    const std::pair<int, int> newIDs[] = {{chain[2]->GetInstanceID(), chain[0]->GetInstanceID()}};
    RemapObjectPointers(copy, newIDs);
    EXPECT_EQ(copy.GetChild(0), chain[0]);
    EXPECT_EQ(copy.GetGameObject(), chain[1]->GetGameObject()) << "what isn't mapped stays";
    EXPECT_EQ(copy.GetParent(), nullptr);
    DestroyObjectImmediate(chain[0]->GetGameObject());
}

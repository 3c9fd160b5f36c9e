#include "Runtime/Utilities/IntrusiveList.h"

#include <gmock/gmock.h>

#include <memory>
#include <vector>

using namespace Nuvak;

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct Item {
    explicit Item(int number) : number(number) {}

    int number;
    ListNode<Item> node{*this};
};

std::vector<int> Numbers(List<Item>& list) {
    std::vector<int> numbers;
    for (const Item& item : list) numbers.push_back(item.number);
    EXPECT_EQ(list.size_slow(), numbers.size());
    EXPECT_EQ(list.empty(), numbers.empty());
    return numbers;
}

class IntrusiveListTest : public testing::Test {
protected:
    IntrusiveListTest() {
        for (Item* item : {&one, &two, &three}) list.push_back(item->node);
    }

    Item one{1}, two{2}, three{3}, four{4};
    List<Item> list, other;
};

} // namespace

TEST_F(IntrusiveListTest, NodeIsInOneListAtATime) {
    list.push_back(three.node);
    EXPECT_THAT(Numbers(list), ElementsAre(1, 2, 3));
    other.push_back(two.node);
    EXPECT_THAT(Numbers(list), ElementsAre(1, 3));
    EXPECT_THAT(Numbers(other), ElementsAre(2));

    list.insert(one.node, two.node);
    list.insert(one.node, one.node);
    EXPECT_THAT(Numbers(list), ElementsAre(2, 1, 3));
    EXPECT_THAT(Numbers(other), IsEmpty());
}

TEST_F(IntrusiveListTest, ListsGiveTheirNodesAway) {
    other.push_back(four.node);
    other.append(list);
    EXPECT_THAT(Numbers(other), ElementsAre(4, 1, 2, 3));
    EXPECT_THAT(Numbers(list), IsEmpty());
    list.swap(other);
    EXPECT_THAT(Numbers(list), ElementsAre(4, 1, 2, 3));
    EXPECT_THAT(Numbers(other), IsEmpty());
    list.clear();
    EXPECT_FALSE(one.node.IsInList());
}

TEST_F(IntrusiveListTest, ItemsMayGoDuringAWalk) {
    auto last = std::make_unique<Item>(5);
    list.push_back(last->node);
    std::vector<int> seen;
    for (Item& item : list) {
        seen.push_back(item.number);
        if (item.number == 2) item.node.RemoveFromList();
        if (item.number == 5) last.reset();
    }
    EXPECT_THAT(seen, ElementsAre(1, 2, 3, 5));
    EXPECT_THAT(Numbers(list), ElementsAre(1, 3));
}

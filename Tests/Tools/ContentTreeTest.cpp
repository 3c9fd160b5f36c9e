#include "Tools/ContentTree.h"

#include <gtest/gtest.h>

#include <random>

using namespace Nuvak;

TEST(ContentTree, PathsLeadFromAnyPlaceToAnyObjectWhateverTheNames) {
    const ClassLayout gameObject = {.name = "GameObject", .classID = 1, .kinds = {"GameObject", "Object"}};
    const ClassLayout collider = {.name = "BoxCollider", .classID = 65, .kinds = {"BoxCollider", "Collider", "Object"}};
    const std::string names[] = {"Wheel", "Wheel", "", ".", "..", "a/b", "/", "#2", "Wheel#2", ":", "\\", "Textures"};
    const std::string_view kinds[] = {"Object", "GameObject", "Collider"};

    std::mt19937 random(1);
    ContentNode level;
    std::vector<ContentNode*> nodes = {&level};
    while (nodes.size() < 200) {
        ContentNode& node = nodes[random() % nodes.size()]->AddChild(names[random() % std::size(names)]);
        node.objects = {{&gameObject}, {&collider}, {&collider}};
        nodes.push_back(&node);
    }
    for (int i = 0; i < 20000; ++i) {
        ContentNode& from = *nodes[random() % nodes.size()];
        ContentNode& to = *nodes[random() % (nodes.size() - 1) + 1];
        ContentObject& object = to.objects[random() % to.objects.size()];
        const std::string_view kind = kinds[random() % std::size(kinds)];
        if (!object.layout->IsA(kind)) continue;
        const std::string text = PrintPath(from, to, object, kind);
        const ContentPath path = ParsePath(text);
        ASSERT_FALSE(path.LeadsToAsset()) << text;
        ASSERT_EQ(&ChooseObject(FollowPath(from, path), path, kind), &object) << text;
    }
}

// Content with an object of every class that is registered, scripts included. It is made from the layouts of the
// classes, so a new class is in it without a line here.
#pragma once

#include "Tools/ClassLayouts.h"
#include "Tools/TextNode.h"

#include <random>

using namespace Nuvak;

namespace Nuvak {
inline namespace Tests {

/// Every pointer leads to an object of its class, and every array has elements.
class EveryClass {
public:
    enum Values {
        kDefaultValues, ///< so that the objects work
        kOtherValues,   ///< every number and text is another one, whether it makes sense or not
    };
    explicit EveryClass(Values values) : m_Values(values) {}

    /// Holds a child for every class of components, with what that class requires.
    static constexpr const char* kPrefab = "Prefabs/Components";
    /// That prefab and an asset of every other class, each behind its header.
    std::string DescribeAssets();
    /// A ResourceManager that names them all, so that they are built.
    static std::string DescribeResources();

    /// The fields of one object. Its pointers lead to those assets.
    TextNode DescribeFields(std::string_view className);

private:
    void AddComponent(TextNode& components, const std::string& className);
    TextNode Describe(const TypeTree& field);
    TextNode DescribeArray(const TypeTree& element);
    TextNode InventValue(const TypeTree& field);
    TextNode DescribePointer(std::string_view targetClass) const;

    Values m_Values;
    ClassLayouts m_Layouts;
    bool m_IsInPrefab = false;
    std::mt19937 m_Random;
};

} // namespace Tests
} // namespace Nuvak

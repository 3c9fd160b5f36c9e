#include "Tools/ContentTree.h"

#include "Runtime/Utilities/SuggestName.h"
#include "Tools/TextNode.h"

#include <algorithm>
#include <charconv>

namespace Nuvak {

ContentNode& ContentNode::AddChild(std::string childName) {
    children.push_back(std::make_unique<ContentNode>());
    children.back()->name = std::move(childName);
    children.back()->father = this;
    return *children.back();
}

ContentObject& ContentNode::AddObject(const ClassLayout& layout, const TextNode* text) {
    ContentObject& object = objects.emplace_back(&layout, 0, layout.defaults);
    if (text) object.texts.push_back(text);
    return object;
}

ContentObject* ContentNode::FindObject(std::string_view className, size_t number) {
    for (ContentObject& object : objects)
        if (object.GetClassName() == className && --number == 0) return &object;
    return nullptr;
}

ContentNode* ContentNode::FindChild(std::string_view childName, size_t number) {
    for (const auto& child : children)
        if (child->name == childName && --number == 0) return child.get();
    return nullptr;
}

static bool IsAssetFolder(std::string_view name) {
    return std::ranges::find(kAssetFolders, name) != kAssetFolders.end();
}

bool ContentPath::LeadsToAsset() const {
    return !isAbsolute && steps.size() > 1 && steps[0].isName && IsAssetFolder(steps[0].name);
}

// Reading

/// Takes a text up to one of the delimiters, without the '\' that make delimiters a part of it.
static std::string TakeName(std::string_view& text, std::string_view delimiters) {
    std::string name;
    while (!text.empty() && delimiters.find(text[0]) == delimiters.npos) {
        if (text[0] == '\\' && text.size() > 1) text.remove_prefix(1);
        name += text[0];
        text.remove_prefix(1);
    }
    return name;
}

/// Takes "#2", if that comes next.
static size_t TakeNumber(std::string_view& text) {
    size_t number = 1;
    if (!text.starts_with('#')) return number;
    const auto [end, error] = std::from_chars(text.data() + 1, text.data() + text.size(), number);
    if (error != std::errc() || number == 0) throw WrongPath("Expected a number from 1 up behind the '#'.");
    text.remove_prefix(static_cast<size_t>(end - text.data()));
    return number;
}

ContentPath ParsePath(std::string_view text) {
    if (text.empty()) throw WrongPath("Expected a path, or '~' for none.");
    ContentPath path;
    path.isAbsolute = text.starts_with('/');
    if (path.isAbsolute) text.remove_prefix(1);
    while (!text.empty() && text[0] != ':') {
        const std::string_view rest = text;
        ContentPath::Step& step = path.steps.emplace_back();
        step.name = TakeName(text, "/:#");
        step.number = TakeNumber(text);
        step.isName = !((step.name == "." || step.name == "..") && !rest.starts_with('\\'));
        if (!text.empty() && text[0] != '/' && text[0] != ':')
            throw WrongPath("Expected '/' or ':' before '" + std::string(text) + "'.");
        if (text.starts_with('/')) text.remove_prefix(1);
    }
    if (text.starts_with(':')) {
        text.remove_prefix(1);
        path.className = TakeName(text, "#");
        path.classNumber = TakeNumber(text);
    }
    return path;
}

/// The first game object of a name in a tree, or null.
static const ContentNode* FindGameObject(const ContentNode& top, std::string_view name) {
    if (top.name == name && top.IsGameObject()) return &top;
    for (const auto& child : top.children)
        if (const ContentNode* found = FindGameObject(*child, name)) return found;
    return nullptr;
}

/// For a path that begins at `start`.
static ContentNode& FollowStep(ContentNode& node, const ContentPath::Step& step, const ContentNode& start) {
    if (ContentNode* child = node.FindChild(step.name, step.number)) return *child;

    const std::string place = node.IsGameObject() ? "'" + node.name + "'" : "The top";
    std::vector<std::string> names;
    for (const auto& child : node.children) names.push_back(child->name);
    if (const auto number = std::ranges::count(names, step.name))
        throw WrongPath(place + " has only " + std::to_string(number) + " of the name '" + step.name + "'.");
    const std::string complaint = place + " has no object '" + step.name + "'.";
    const ContentNode* top = &start;
    while (top->father) top = top->father;
    if (const ContentNode* other = FindGameObject(*top, step.name))
        throw WrongPath(complaint + " Did you mean '" + PrintPath(start, *other, other->objects[0], "GameObject") +
                        "'?");
    throw WrongPath(complaint + SuggestName(step.name, names));
}

ContentNode& FollowPath(ContentNode& start, const ContentPath& path, size_t firstStep) {
    ContentNode* node = &start;
    if (path.isAbsolute)
        while (node->father) node = node->father;
    for (size_t i = firstStep; i < path.steps.size(); ++i) {
        const ContentPath::Step& step = path.steps[i];
        if (step.isName) {
            node = &FollowStep(*node, step, start);
            continue;
        }
        if (step.name == ".") continue;
        node = node->father;
        if (!node || !node->IsGameObject()) throw WrongPath("'..' leads out of the hierarchy.");
    }
    return *node;
}

static ContentObject* FindObjectOfKind(ContentNode& node, std::string_view kind, size_t number) {
    for (ContentObject& object : node.objects)
        if (object.layout->IsA(kind) && --number == 0) return &object;
    return nullptr;
}

ContentObject& ChooseObject(ContentNode& node, const ContentPath& path, std::string_view kind) {
    const std::string& wanted = path.className.empty() ? std::string(kind) : path.className;
    ContentObject* object = FindObjectOfKind(node, wanted, path.classNumber);
    if (!object) {
        std::vector<std::string> names;
        for (const ContentObject& other : node.objects) names.push_back(other.layout->name);
        throw WrongPath("'" + node.name + "' has no " + wanted +
                        (path.classNumber > 1 ? " number " + std::to_string(path.classNumber) : "") + "." +
                        SuggestName(wanted, names));
    }
    if (!object->layout->IsA(kind))
        throw WrongPath("Expected the path of " + WithArticle(kind) + ", found that of " + WithArticle(wanted) + ".");
    return *object;
}

// Printing

static std::string Escape(std::string_view name, std::string_view special) {
    std::string text;
    for (const char c : name) {
        if (special.find(c) != special.npos) text += '\\';
        text += c;
    }
    return text;
}

static std::string PrintStep(const ContentNode& node) {
    std::string text = (node.name == "." || node.name == ".." ? "\\" : "") + Escape(node.name, "/:#\\");
    size_t number = 1;
    if (node.father)
        for (const auto& sibling : node.father->children) {
            if (sibling.get() == &node) break;
            number += sibling->name == node.name;
        }
    if (number > 1 || node.name.empty()) text += "#" + std::to_string(number);
    return text;
}

/// The steps that lead down from `top`, which must be above the place.
static std::string PrintSteps(const ContentNode* top, const ContentNode& to) {
    std::string text;
    for (const ContentNode* node = &to; node != top; node = node->father)
        text = PrintStep(*node) + (text.empty() ? "" : "/" + text);
    return text;
}

/// ":Class#2", as much of it as is needed.
static std::string PrintChoice(const ContentNode& to, const ContentObject& object, std::string_view kind) {
    const auto isOfKind = [&](const ContentObject& other) { return other.layout->IsA(kind); };
    const auto isOfClass = [&](const ContentObject& other) { return other.layout->IsA(object.layout->name); };
    if (&*std::ranges::find_if(to.objects, isOfKind) == &object) return "";
    const auto number = 1 + std::count_if(to.objects.data(), &object, isOfClass);
    return ":" + object.layout->name + (number > 1 ? "#" + std::to_string(number) : "");
}

std::string PrintAssetPath(std::string_view assetPath) { return Escape(assetPath, ":#\\"); }

std::string PrintPath(const ContentNode& from, const ContentNode& to, const ContentObject& object,
                      std::string_view kind) {
    const auto isAbove = [&](const ContentNode* top) {
        const ContentNode* node = &to;
        while (node && node != top) node = node->father;
        return node != nullptr;
    };
    std::string path;
    const ContentNode* top = &from;
    for (; !isAbove(top); top = top->father) path += path.empty() ? ".." : "/..";

    const std::string steps = PrintSteps(top, to);
    if (top != &from && !top->IsGameObject())
        path = "/" + steps;
    else if (steps.empty())
        path = path.empty() ? "." : path;
    else if (path.empty())
        path = (IsAssetFolder(steps.substr(0, steps.find('/'))) ? "./" : "") + steps;
    else
        path += "/" + steps;
    return path + PrintChoice(to, object, kind);
}

std::string PrintPath(const ContentAsset& asset, const ContentNode& to, const ContentObject& object,
                      std::string_view kind) {
    const std::string steps = PrintSteps(&asset.root, to);
    return PrintAssetPath(asset.path) + (steps.empty() ? "" : "/" + steps) + PrintChoice(to, object, kind);
}

} // namespace Nuvak

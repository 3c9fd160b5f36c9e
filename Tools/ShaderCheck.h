// Builds the project's shaders as the player does, for the best device that there may be. So a shader that runs nowhere
// is a mistake in the content, and not a magenta object in the game.
#pragma once

#include "Runtime/Shaders/IntShader.h"
#include "Tools/TextNode.h"

#include <map>

namespace Nuvak {

class ShaderCheck {
public:
    /// One without a file of its own is there for the others.
    void Add(Lumora::ParserShader shader, std::string file);
    void Run(ContentErrors& errors);

private:
    struct Entry {
        Lumora::ParserShader parsed;
        std::string file;
        bool isBegun = false;
        std::unique_ptr<Lumora::IntShader> built = {}; // null when nothing of it runs
        Lumora::ShaderErrors errors = {};
    };

    const Lumora::IntShader* Build(std::string_view name);

    std::map<std::string, Entry, std::less<>> m_Entries;
};

} // namespace Nuvak

#pragma once

#include <span>
#include <string_view>

namespace Nuvak {

class Renderer;
class Shader;

/// Draws renderers with their materials' values but another shader, nearer ones first, without lights or batches. With
/// a tag, each gets the first subshader that has the value which its own shader has, and is left out where there is
/// none; without one, all get the first subshader.
void RunReplacementShaderLoop(std::span<Renderer* const> visible, Shader& shader, std::string_view tag);

} // namespace Nuvak

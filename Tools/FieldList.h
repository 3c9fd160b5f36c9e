// Tells which fields the texts of a class can set.
#pragma once

#include "Tools/ClassLayouts.h"

namespace Nuvak {

/// A line for each field with its default, as a text writes it, and behind a '#' what else it may be:
///
///     m_Alignment: Left # one of Left, Center, Right
///     m_Font: ~ # the path of a Font
std::string ListFields(const ClassLayout& layout);

} // namespace Nuvak

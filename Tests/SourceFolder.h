#pragma once

#include <string>

/// The root of the checkout that this program was built from.
std::string GetSourceFolder();

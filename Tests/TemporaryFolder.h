#pragma once

#include <filesystem>
#include <string>

#include <stdlib.h>

namespace Nuvak {
inline namespace Tests {

/// An empty folder that goes with its test.
class TemporaryFolder {
public:
    TemporaryFolder() : m_Path(std::filesystem::temp_directory_path() / "nuvak-test-XXXXXX") {
        if (!mkdtemp(m_Path.data()))
            throw std::filesystem::filesystem_error(m_Path, std::error_code(errno, std::generic_category()));
    }
    ~TemporaryFolder() { std::filesystem::remove_all(m_Path); }
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    const std::string& GetPath() const { return m_Path; }
    std::string operator/(const std::string& name) const { return m_Path + "/" + name; }

private:
    std::string m_Path;
};

} // namespace Tests
} // namespace Nuvak

#pragma once

#include <string>
#include <string_view>

namespace Nuvak {

/// Named fields to be posted, in the order of adding, as "multipart/form-data".
class WWWPostForm {
public:
    WWWPostForm();

    void AddTextField(std::string_view name, std::string_view text);
    void AddBinaryField(std::string_view name, std::string_view bytes);

    std::string GetContentType() const { return "multipart/form-data; boundary=" + m_Boundary; }
    std::string GetBody() const { return m_Fields + "--" + m_Boundary + "--\r\n"; }

private:
    void AddField(std::string_view name, std::string_view furtherHeaders, std::string_view content);

    std::string m_Boundary; // random, so that no content holds it
    std::string m_Fields;
};

} // namespace Nuvak

#include "Runtime/Web/WWWPostForm.h"

#include "Runtime/Utilities/Guid.h"
#include "Runtime/Utilities/Text.h"

namespace Nuvak {

WWWPostForm::WWWPostForm() : m_Boundary(FormatGUIDHex(CreateGUID())) {}

void WWWPostForm::AddTextField(std::string_view name, std::string_view text) {
    AddField(name, "Content-Type: text/plain; charset=\"utf-8\"\r\n", text);
}

void WWWPostForm::AddBinaryField(std::string_view name, std::string_view bytes) { AddField(name, "", bytes); }

void WWWPostForm::AddField(std::string_view name, std::string_view furtherHeaders, std::string_view content) {
    m_Fields += "--" + m_Boundary + "\r\nContent-Disposition: form-data; name=\"";
    for (const char letter : name) // as browsers write what would end the name
        m_Fields +=
            letter == '"' || letter == '\r' || letter == '\n' ? FormatString("%%%02X", letter) : std::string{letter};
    m_Fields.append("\"\r\n").append(furtherHeaders).append("\r\n").append(content).append("\r\n");
}

} // namespace Nuvak

#include "Tests/PlayerFixture.h"

#include "Runtime/Utilities/File.h"
#include "Tests/OffscreenWindow.h"
#include "Tools/ContentBuilder.h"

PlayerFixture::PlayerFixture() { UseOffscreenDriver(); }

void PlayerFixture::StartPlayer(std::string_view content) {
    const std::string contentFile = m_DataFolder / "Content.yaml";
    WriteBufferToNewFile(content.data(), content.size(), contentFile);
    ContentErrors errors;
    const std::vector<DataFile> files = BuildContent(ReadContentFiles(contentFile, errors), errors);
    for (const std::string& message : errors.GetMessages()) ADD_FAILURE() << message;
    for (const DataFile& file : files)
        WriteBufferToNewFile(file.bytes.data(), file.bytes.size(), m_DataFolder / file.name);

    m_Player = Player::Start(m_DataFolder.GetPath());
    KeepDriverMapped();
}

bool PlayerFixture::RunFrames(int count) {
    for (int i = 0; i < count; ++i) {
        if (!m_Player->RunFrame()) return false;
        m_Clock.Advance(1.0 / 30);
    }
    return true;
}

void PlayerFixture::Touch(TouchPhase phase, float x, float y, int finger) {
    Send(TouchEvent{.touch = finger, .phase = phase, .position = {x, y}});
}

uint32_t PlayerFixture::GetPixel(int x, int y) const { return ReadPixel(x, m_Player->GetWindow().GetHeight() - 1 - y); }

Nuvak::GameObject* PlayerFixture::FindGameObject(std::string_view name) {
    const Transform* transform = FindTransformByAbsolutePath(name);
    return transform ? transform->GetGameObject() : nullptr;
}

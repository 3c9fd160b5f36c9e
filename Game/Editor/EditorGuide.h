#pragma once

#include "Game/Editor/EditedLevel.h"

/// Says at every step of a first level what comes next, and where.
class EditorGuide {
public:
    /// In "OnGUI".
    void Draw(const EditedLevel& level) const;
    /// Who has ridden his level knows the way.
    void NoteRide() { m_HasRidden = true; }
    /// Shows for a few seconds.
    void Announce(std::string news);

private:
    std::string m_News;
    float m_NewsEnd = 0;
    bool m_HasRidden = false;
};

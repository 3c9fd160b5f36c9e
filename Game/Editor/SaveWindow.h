#pragma once

#include "Game/Editor/HudWindow.h"

/// Asks for the names of the level and of its author, and says when saving would replace another level.
class SaveWindow {
public:
    std::string FileNameText;              ///< as it is shown
    std::string LevelTitleText = "Player"; ///< the author
    std::string Failure;                   ///< of the last try; shows until a name changes

    /// Proposes a name that none of the player's levels has.
    void ChooseNewName();
    /// Proposes the shown name of a level that has been opened, or one like it for the game's and other people's: best
    /// times go by name.
    void ChooseNameLike(const std::string& name, bool isOwn);
    void Open();
    /// `save` gets the name for the file. The level may be saved as `ownFileName` without a warning.
    void Show(const std::string& ownFileName, std::function<void(std::string)> save);

private:
    /// Whether the level is to be saved.
    bool Draw(const std::string& ownFileName);
    void CheckName(const std::string& name);
    void NameField(float top, std::string_view caption, std::string& text, size_t longest);
    std::string GetFileName() const;

    HudWindow m_Window = {11, {440, 360}};
    bool m_WantsKeys = false;
    std::string m_CheckedName; ///< the last one, as its file would be called
    bool m_IsNameOfGame = false, m_IsNameTaken = false;
};

#pragma once

#include "NuvakEngine/GUI.h"
#include "NuvakEngine/NuvakEngine.h"

/// The page about the game: what it is, how levels are swapped, pictures that take turns, and links to the web.
class LinkButtons : public Script {
public:
    ScriptArray<Ref<GUISkin>> Skins;            ///< by landscape
    Ref<Texture> ImageA, ImageB;                ///< of the first and the last page; the one between has a caption
    std::string WebsiteAddress, SupportAddress; ///< without one, its button isn't shown
    SCRIPT_FIELDS(Skins, ImageA, ImageB, WebsiteAddress, SupportAddress)

    Coroutine Start();
    void OnGUI();

    int GetPage() const { return m_Page; }

private:
    void DrawPage() const;
    void DrawText() const;
    void LinkButton(float y, std::string_view caption, const std::string& address);

    int m_Page = 0;
    std::string m_Text;
};

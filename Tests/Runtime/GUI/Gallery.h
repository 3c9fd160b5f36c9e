#pragma once

#include "NuvakEngine/GUI.h"

using namespace Nuvak;

namespace Nuvak {
inline namespace Tests {

/// Every control of the current skin, on 800 x 600 pixels.
struct Gallery {
    Ref<Texture> icon;
    bool isOn = true;
    int choice = 1;
    float level = 0.3f, scrolled = 20;
    std::string name = "Grüne Hügel", secret = "secret",
                story = "Several lines of text that wrap at the edge.\nAnd one more.";
    Vector2f outerScroll = {0, 12}, innerScroll = {25, 10};
    Rectf windows[2] = {{430, 330, 240, 170}, {540, 410, 240, 170}};
    int clicks = 0;

    void Draw();

private:
    void DrawStates() const;
    void DrawControls();
    void DrawScrollAreas();
    void DrawLaidOut();
    void DrawWindow(int id);
};

} // namespace Tests
} // namespace Nuvak

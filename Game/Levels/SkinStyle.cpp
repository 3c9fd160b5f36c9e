#include "Game/Levels/SkinStyle.h"

#include "Game/Levels/LevelBuilder.h"

void UseLandscapeSkin(const ScriptArray<Ref<GUISkin>>& skins) {
    GUI::SetSkin(skins[LevelBuilder::Get()->GetCurrentIndex()]);
}

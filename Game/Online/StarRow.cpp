#include "Game/Online/StarRow.h"

#include "Game/Levels/SkinStyle.h"
#include "Game/Online/LevelServer.h"

static Rect GetSquare(Rect first, int star) {
    first.x += first.width * static_cast<float>(star - 1);
    return first;
}

void StarRow::Draw(const Rect& first, float rating) const {
    for (int star = 1; star <= LevelServer::kMostStars; ++star) {
        const float lack = static_cast<float>(star) - rating;
        GUI::DrawImage(GetSquare(first, star), lack < 0.25f ? StarFull : lack < 0.75f ? StarHalf : StarEmpty);
    }
}

int StarRow::Ask(const Rect& first, float rating) const {
    const Vector2 pointer = Event::GetCurrent().mousePosition;
    int pressed = 0;
    for (int star = 1; star <= LevelServer::kMostStars; ++star) {
        const Rect square = GetSquare(first, star);
        if (square.Contains(pointer.x, pointer.y)) rating = static_cast<float>(star);
        if (GUI::Button(square, "", Style("centered"))) pressed = star;
    }
    Draw(first, rating);
    return pressed;
}

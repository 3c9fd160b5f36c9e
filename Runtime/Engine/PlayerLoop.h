#pragma once

class Window;

/// One frame: shows the picture of the one before, moves time on, and lets everything in the game take its turn.
void PlayerLoop(Window& window);

/// Frames a second that a script asks for. There are never more than 30, which the game is made for.
void SetTargetFrameRate(int framesPerSecond);
int GetTargetFrameRate();

#pragma once

namespace Nuvak {

class JobScheduler;
class Window;

// A frame in its order: the picture of the one before is shown, the player waits, takes the input, and runs the loop.
// So scripts see input that is as fresh as can be.

void PresentFrame(Window& window);
void WaitForNextFrame();
/// Moves time on, lets everything in the game take its turn, and draws.
void PlayerLoop(JobScheduler& jobs);
/// Only draws, for a paused game whose window has lost its picture.
void RedrawFrame();

/// Frames a second that a script asks for. There are never more than 30, which the game is made for.
void SetTargetFrameRate(int framesPerSecond);
int GetTargetFrameRate();

} // namespace Nuvak
